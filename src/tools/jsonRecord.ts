/** Lenient reading of records that come from outside. */
export type JsonRecord = Record<string, unknown>;

export function asRecord(value: unknown): JsonRecord | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonRecord) : null;
}

/** The record that a text holds as JSON; null for none and for anything else. */
export function parseRecord(text: string | null | undefined): JsonRecord | null {
  try {
    return asRecord(JSON.parse(text || 'null'));
  } catch {
    return null;
  }
}

/** The list that a text holds as JSON; an empty one for none and for anything else. Its entries may be anything. */
export function parseList<T>(text: string | null | undefined): T[] {
  try {
    const list: unknown = JSON.parse(text || 'null');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

export function stringFrom(value: unknown): string | undefined {
  if (typeof value === 'string') return value.trim() || undefined;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  return undefined;
}

/** A finite number, sent as such or as a text. */
export function numberFrom(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Only what came as text and isn't blank, without the blanks around it. */
export function nonBlank(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined;
}

/** Whatever came, as text; "" for nothing. */
export function textOf(value: unknown): string {
  return value === undefined || value === null ? '' : String(value);
}

export function firstString(
  record: JsonRecord | null | undefined,
  keys: readonly string[],
): string | undefined {
  for (const key of keys) {
    const text = stringFrom(record?.[key]);
    if (text !== undefined) return text;
  }
  return undefined;
}

/** The first value that is neither null nor missing; 0, false and "" count. */
export function firstPresent(record: JsonRecord | null | undefined, keys: readonly string[]): unknown {
  for (const key of keys) {
    const value = record?.[key];
    if (value !== null && value !== undefined) return value;
  }
  return undefined;
}

/** Leaves out what is undefined, so that the record can be laid over another without wiping its fields. */
export function withoutAbsent<T extends object>(record: T): T {
  const kept: JsonRecord = {};
  for (const key in record) if (record[key] !== undefined) kept[key] = record[key];
  return kept as T;
}
