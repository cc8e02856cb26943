const preset = require('jest-expo/android/jest-preset.js');

/** Packages that ship untranspiled code besides those that the preset knows. */
const ALSO_TRANSPILED = ['@appmetrica'];

const CODE = '\\.[jt]sx?$';
const [transformer, { caller }] = preset.transform[CODE];

module.exports = {
  preset: 'jest-expo/android',
  setupFiles: [...preset.setupFiles, '<rootDir>/src/platform/jest.setup.ts'],
  setupFilesAfterEnv: ['<rootDir>/src/platform/jest.setupAfterEnv.ts'],
  // As it ships: the React compiler can change what a component or hook does.
  transform: { [CODE]: [transformer, { caller: { ...caller, supportsReactCompiler: true } }] },
  moduleNameMapper: {
    // Tests talk to real servers, and only Node's build of the HTTP client can.
    '^axios$': require.resolve('axios/dist/node/axios.cjs'),
    // The icons' other build is in files that Jest doesn't read.
    '^lucide-react-native/icons/(.*)$': '<rootDir>/node_modules/lucide-react-native/dist/cjs/icons/$1.js',
  },
  // By default "scripts/test.ts" counts as a test too, and would start all of this again.
  testMatch: ['**/*.test.ts', '**/*.test.tsx'],
  // The first test of a file loads its modules, which takes long while all cores are busy.
  testTimeout: 60_000,
  // The application's own timers, such as the connection's, would keep the command waiting for ever.
  forceExit: true,
  testPathIgnorePatterns: ['/node_modules/', '/dist/', '/e2e/'],
  transformIgnorePatterns: preset.transformIgnorePatterns.map((pattern, index) =>
    index === 0 ? pattern.replace('(?!(', `(?!(${ALSO_TRANSPILED.join('|')}|`) : pattern,
  ),
};
