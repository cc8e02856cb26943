import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { findBrowser, requireNode } from './environment';
import { buildWeb } from './webBuild';

const ROOT = resolve(__dirname, '..');

interface Summary {
  numPassedTests: number;
  numFailedTests: number;
  numRuntimeErrorTestSuites: number;
}

/** Given after "npm test --": the files to run, by a part of their path. */
const chosen = process.argv.slice(2);

/** Unit and component tests, then the journeys through the built browser version. */
async function test(): Promise<void> {
  requireNode();
  const browser = findBrowser();
  const units = jest('jest.config.js', {});
  buildWeb();
  const journeys = jest('e2e/jest.config.js', { CHROME_PATH: browser });
  const passed = units.numPassedTests + journeys.numPassedTests;
  const failed = [units, journeys].reduce(
    (sum, run) => sum + run.numFailedTests + run.numRuntimeErrorTestSuites,
    0,
  );
  console.log(`${passed} passed, ${failed} failed`);
  process.exit(failed > 0 || passed === 0 ? 1 : 0);
}

function jest(config: string, env: Record<string, string>): Summary {
  const output = join(mkdtempSync(join(tmpdir(), 'corvath-tests-')), 'summary.json');
  const cli = join(ROOT, 'node_modules/jest/bin/jest.js');
  const run = spawnSync(
    process.execPath,
    [
      cli,
      '--config',
      join(ROOT, config),
      '--json',
      `--outputFile=${output}`,
      // They may all be of the other kind.
      ...(chosen.length > 0 ? ['--passWithNoTests', ...chosen] : []),
    ],
    { cwd: ROOT, env: { ...process.env, ...env }, stdio: ['ignore', 'ignore', 'inherit'] },
  );
  const summary = JSON.parse(readFileSync(output, 'utf8')) as Summary;
  // A run that broke off without a failed test has failed all the same.
  if (run.status !== 0 && summary.numFailedTests + summary.numRuntimeErrorTestSuites === 0) {
    summary.numFailedTests = 1;
  }
  return summary;
}

void test();
