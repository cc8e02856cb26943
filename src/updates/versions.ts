/** Whether the version is lower than the required one; never for a text that doesn't begin with a version. */
export function isVersionBelow(current: unknown, required: unknown): boolean {
  const [one, other] = [numbersOf(current), numbersOf(required)];
  if (!one || !other) return false;
  for (let place = 0; place < Math.max(one.length, other.length); place++) {
    const difference = (one[place] ?? 0) - (other[place] ?? 0);
    if (difference !== 0) return difference < 0;
  }
  return false;
}

function numbersOf(version: unknown): number[] | undefined {
  const leading = /^v?(\d+(?:\.\d+)*)/i.exec(String(version ?? '').trim());
  return leading?.[1]!.split('.').map(Number);
}
