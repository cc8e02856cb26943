const preset = require('jest-expo/android/jest-preset.js');

/** Packages that ship untranspiled code besides those that the preset knows. */
const ALSO_TRANSPILED = ['@appmetrica', 'lucide-react-native'];

module.exports = {
  preset: 'jest-expo/android',
  setupFiles: [...preset.setupFiles, '<rootDir>/src/platform/jest.setup.ts'],
  setupFilesAfterEnv: ['<rootDir>/src/platform/jest.setupAfterEnv.ts'],
  // Tests talk to real servers, and only Node's build of the HTTP client can.
  moduleNameMapper: { '^axios$': require.resolve('axios/dist/node/axios.cjs') },
  testPathIgnorePatterns: ['/node_modules/', '/dist/'],
  transformIgnorePatterns: preset.transformIgnorePatterns.map((pattern, index) =>
    index === 0 ? pattern.replace('(?!(', `(?!(${ALSO_TRANSPILED.join('|')}|`) : pattern,
  ),
};
