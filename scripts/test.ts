import { findBrowser, requireNode } from './environment';
import { finish, hasTests, runTests } from './jest';
import { buildWeb } from './webBuild';

const JOURNEYS = 'e2e/jest.config.js';

/** Given after "npm test --": the files to run, by a part of their path. */
const chosen = process.argv.slice(2);

/** Unit and component tests, then the journeys through the built browser version. */
function test(): void {
  requireNode();
  const browser = hasTests(JOURNEYS, chosen) ? findBrowser() : null;
  const runs = [runTests('jest.config.js', chosen)];
  if (browser) {
    buildWeb();
    runs.push(runTests(JOURNEYS, chosen, { CHROME_PATH: browser }));
  }
  finish(runs);
}

test();
