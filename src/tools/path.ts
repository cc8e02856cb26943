import { HALF_CHARACTERS } from './halfCharacters';

/** Builds a request path; each inserted value becomes one segment and can't change the path around it. */
export function apiPath(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return parts.reduce((path, part, index) => path + segment(values[index - 1]!) + part);
}

function segment(value: string | number): string {
  const text = String(value);
  // "." and ".." survive percent-encoding and would be taken as steps through the path.
  if (text === '.' || text === '..') return text.replace(/\./g, '%252E');
  return encodeURIComponent(text.replace(HALF_CHARACTERS, '\uFFFD'));
}
