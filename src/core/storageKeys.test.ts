/*
 * Scans every non-test source for quoted text that begins like a stored key, and fails with the
 * names of the files that spell one themselves.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

test('the stored keys stand in their table only', () => {
  const sources = join(__dirname, '..');
  const spelled = readdirSync(sources, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.|storageKeys/.test(name))
    .filter((name) =>
      /['"`](?:@corvath|@settings|corvath):\w/.test(readFileSync(join(sources, name), 'utf8')),
    );
  expect(spelled).toEqual([]);
});
