/** The decimal digits of a text, at most `length` of them. */
export function normalizeCodeInput(text: string, length: number): string {
  return text.replace(/[^0-9]/g, '').slice(0, Math.max(0, length));
}
