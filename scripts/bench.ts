/*
 * Builds the browser version, runs the benchmarks through Jest in a child process and judges the
 * measurements they leave in a JSON file. The child learns the path of that file from
 * BENCH_OUTPUT. The command ends with 1 when a limit is passed or Jest itself reports a failure.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Measurement } from '../bench/measure';
import { findBrowser, requireNode } from './environment';
import { buildWeb } from './webBuild';

const ROOT = resolve(__dirname, '..');

/** Prints one line a hot path and fails when one is over its limit. */
function bench(): void {
  requireNode();
  const browser = findBrowser();
  buildWeb();
  const output = join(mkdtempSync(join(tmpdir(), 'corvath-bench-')), 'results.json');
  const run = spawnSync(
    process.execPath,
    [join(ROOT, 'node_modules/jest/bin/jest.js'), '--config', join(ROOT, 'bench/jest.config.js'), '--silent'],
    {
      cwd: ROOT,
      env: { ...process.env, BENCH_OUTPUT: output, CHROME_PATH: browser },
      encoding: 'utf8',
    },
  );
  let slow = 0;
  for (const { name, ratio, value, limit } of JSON.parse(readFileSync(output, 'utf8')) as Measurement[]) {
    // A measurement with neither number becomes NaN, for which the comparison below is false: it
    // counts as slow instead of passing unseen.
    const measured = ratio ?? value ?? Number.NaN;
    const fine = measured <= limit;
    if (!fine) slow += 1;
    console.log(`${fine ? 'ok  ' : 'SLOW'} ${name}: ${measured.toFixed(2)} (limit ${limit})`);
  }
  if (run.status !== 0) console.error(run.stderr);
  process.exit(slow > 0 || run.status !== 0 ? 1 : 0);
}

bench();
