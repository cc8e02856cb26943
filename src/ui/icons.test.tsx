/*
 * Checks the icon table from three sides: each name renders, each name written in the source
 * exists, and directional icons flip from right to left. The second check reads the source files
 * as text, so it also covers screens that no test renders.
 */
import { render } from '@testing-library/react-native';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { layoutDirection } from '@/platform/layoutDirection';
import { ICONS, type IconName } from './icons';
import { SvgIcon } from './SvgIcon';

test('every name draws something', () => {
  for (const name of Object.keys(ICONS) as IconName[]) {
    // The name is part of the compared object so that a failure tells which icon is missing.
    expect({ name, drawn: render(<SvgIcon name={name} />).toJSON() !== null }).toEqual({ name, drawn: true });
  }
  // Every plain object inherits `constructor`, so a bare lookup would find a function here and not
  // undefined.
  expect(render(<SvgIcon name={'constructor' as IconName} />).toJSON()).toBeNull();
});

test('every icon that the code asks for has a drawing', () => {
  const source = join(__dirname, '..');
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(
    (file) => file.endsWith('.tsx') && !file.includes('.test.'),
  );
  const asked = files.flatMap((file) => {
    const text = readFileSync(join(source, file), 'utf8');
    // Finds only names written as quoted literals; `name={...}` is not seen. The first group holds
    // an SvgIcon's name, the second an `icon` prop's, and one of them is undefined in each match.
    const uses = [...text.matchAll(/<SvgIcon\s[^>]*?\bname="([^"]+)"|\sicon="([^"]+)"/g)];
    return uses.map((use) => ({ file, name: use[1] ?? use[2] ?? '' }));
  });
  // Without this, a pattern that matched nothing would let the next check pass on an empty list.
  expect(asked.length).toBeGreaterThan(10);
  expect(asked.filter(({ name }) => !Object.hasOwn(ICONS, name))).toEqual([]);
});

test('icons that point along the reading direction are mirrored from right to left', () => {
  jest.spyOn(layoutDirection, 'isRTL').mockReturnValue(true);
  const mirrored = (name: IconName) =>
    JSON.stringify(render(<SvgIcon name={name} />).toJSON()).includes('"scaleX":-1');
  expect(['chevron-left', 'right', 'shield', 'x'].map((name) => mirrored(name as IconName))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  jest.restoreAllMocks();
});
