import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

const ROOT = resolve(__dirname, '..');
const CLI = join(ROOT, 'node_modules/jest/bin/jest.js');

interface Summary {
  numPassedTests: number;
  numFailedTests: number;
  numRuntimeErrorTestSuites: number;
  testResults: { assertionResults: { status: string; invocations: number }[] }[];
}

/** Runs the tests of one configuration, those of `files` if any are named. Faults are printed as they come. */
export function runTests(config: string, files: string[], env: Record<string, string> = {}): Summary {
  const output = join(mkdtempSync(join(tmpdir(), 'corvath-tests-')), 'summary.json');
  const run = spawnSync(
    process.execPath,
    [CLI, '--config', join(ROOT, config), '--json', `--outputFile=${output}`, '--passWithNoTests', ...files],
    { cwd: ROOT, env: { ...process.env, ...env }, stdio: ['ignore', 'ignore', 'inherit'] },
  );
  const summary = JSON.parse(readFileSync(output, 'utf8')) as Summary;
  // A run that broke off without a failed test has failed all the same.
  if (run.status !== 0 && summary.numFailedTests + summary.numRuntimeErrorTestSuites === 0) {
    summary.numFailedTests = 1;
  }
  return summary;
}

/** Whether the configuration has tests in files with such a path. */
export function hasTests(config: string, files: string[]): boolean {
  const { stdout } = spawnSync(
    process.execPath,
    [CLI, '--config', join(ROOT, config), '--listTests', ...files],
    {
      cwd: ROOT,
      encoding: 'utf8',
    },
  );
  return stdout.trim() !== '';
}

/** Ends the command with a line that sums up, as a failure if a test failed or none ran. */
export function finish(runs: Summary[]): never {
  const passed = runs.reduce((sum, run) => sum + run.numPassedTests, 0);
  const failed = runs.reduce((sum, run) => sum + run.numFailedTests + run.numRuntimeErrorTestSuites, 0);
  const tests = runs.flatMap((run) => run.testResults).flatMap((file) => file.assertionResults);
  const repeated = tests.filter(({ status, invocations }) => status === 'passed' && invocations > 1).length;
  console.log(`${passed} passed${repeated ? ` (${repeated} at the second try)` : ''}, ${failed} failed`);
  process.exit(failed > 0 || passed === 0 ? 1 : 0);
}
