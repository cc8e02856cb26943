// Some measured files draw with this library. Loaded by them, inside a test, it couldn't define its hooks.
import '@testing-library/react-native';
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface Measurement {
  name: string;
  /** Against a plain floor measured in the same run. */
  ratio?: number;
  /** In the unit that the name tells. */
  value?: number;
  limit: number;
}

const NOT_MEASURED = ['measure.ts', 'timing.ts'];
const files = readdirSync(__dirname).filter((name) => /\.tsx?$/.test(name) && !NOT_MEASURED.includes(name));
const results: Measurement[] = [];

test.each(files.sort())('%s', async (file) => {
  const { run } = require(join(__dirname, file)) as { run(): Promise<Measurement[]> };
  results.push(...(await run()));
});

afterAll(() => writeFileSync(process.env.BENCH_OUTPUT!, JSON.stringify(results)));
