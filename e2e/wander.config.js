/**
 * Takes the shared Jest settings but runs the wander test alone, with no path ignored.
 */
const journeys = require('./jest.config');

module.exports = { ...journeys, testMatch: ['**/wander.test.ts'], testPathIgnorePatterns: [] };
