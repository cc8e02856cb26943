/** Journeys run in Node and drive a real browser, a few at a time: each of them keeps more than one core busy. */
module.exports = {
  rootDir: '..',
  roots: ['<rootDir>/e2e'],
  testEnvironment: 'node',
  testMatch: ['**/*.test.ts'],
  // The random walk has a command of its own, `npm run wander`.
  testPathIgnorePatterns: ['/wander'],
  setupFilesAfterEnv: ['<rootDir>/e2e/setup.ts'],
  moduleNameMapper: { '^@/(.*)$': '<rootDir>/src/$1' },
  testTimeout: 120_000,
  maxWorkers: 3,
};
