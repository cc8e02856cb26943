const units = require('../jest.config.js');

/** The measured code runs as in the tests, on the simulated device. */
module.exports = {
  ...units,
  rootDir: '..',
  roots: ['<rootDir>/bench'],
  testMatch: ['<rootDir>/bench/measure.ts'],
  testTimeout: 300_000,
};
