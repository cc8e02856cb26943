import { findBrowser, requireNode } from './environment';
import { finish, runTests } from './jest';
import { buildWeb } from './webBuild';

/** The random walk through the built browser version, which no two runs take alike. */
function wander(): void {
  requireNode();
  const browser = findBrowser();
  buildWeb();
  finish([runTests('e2e/wander.config.js', [], { CHROME_PATH: browser })]);
}

wander();
