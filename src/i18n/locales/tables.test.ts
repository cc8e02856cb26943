import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { enStrings } from './en';
import { ruStrings } from './ru';

const english = flatten(enStrings);
const russian = flatten(ruStrings);
const withoutPlural = (key: string) => key.replace(/_(one|few|many|other)$/, '');

test('Russian texts take the parameters of the English ones, in every plural form', () => {
  const parameters = (text = '') => (text.match(/{{\w+}}/g) ?? []).sort().join();
  const faults = [...english.keys()]
    .flatMap((key) => {
      const family = key.endsWith('_other') ? withoutPlural(key) : undefined;
      return family ? ['one', 'few', 'many', 'other'].map((form) => `${family}_${form}`) : [key];
    })
    .filter((key) => {
      const reference = english.get(key) ?? english.get(`${withoutPlural(key)}_other`);
      return parameters(russian.get(key)) !== parameters(reference) || !russian.has(key);
    });
  expect(faults).toEqual([]);
});

test('every text that the code names exists', () => {
  const areas = Object.keys(enStrings).join('|');
  const named = new RegExp(`['"\`]((?:${areas})(?:\\.\\w+)+)['"\`]`, 'g');
  const known = new Set([...english.keys()].flatMap((key) => [key, withoutPlural(key)]));
  const missing = sourceFiles(join(__dirname, '../..')).flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(named)]
      .map((match) => match[1] as string)
      .filter((key) => !known.has(key))
      .map((key) => `${file}: ${key}`),
  );
  expect(missing).toEqual([]);
});

function flatten(node: object, prefix = ''): Map<string, string> {
  return new Map(
    Object.entries(node).flatMap(([name, value]) =>
      typeof value === 'string'
        ? [[prefix + name, value] as const]
        : [...flatten(value, `${prefix}${name}.`)],
    ),
  );
}

function sourceFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !/\.test\.|locales/.test(name))
    .map((name) => join(folder, name));
}
