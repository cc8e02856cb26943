/** The decimal digits of a text, at most `length` of them. */
export function normalizeCodeInput(text: string, length: number): string {
  return text.replace(/[^0-9]/g, '').slice(0, Math.max(0, length));
}

/** What stands in the boxes after a change. A whole code was refused: the next digit begins a new one. */
export function editedCode(before: string, text: string, length: number): string {
  const after = text.replace(/[^0-9]/g, '');
  if (before.length === length && after.length > length) {
    if (after.startsWith(before)) return normalizeCodeInput(after.slice(length), length);
    const typed = [...after].findIndex((digit, index) => digit !== before[index]);
    if (after.length === length + 1) return after[typed]!;
  }
  return normalizeCodeInput(after, length);
}

/** Enter sends a whole code, and leaves the field alone before that. */
export function sentByEnter(isWhole: boolean, send?: () => void) {
  return {
    submitBehavior: isWhole ? ('blurAndSubmit' as const) : ('submit' as const),
    onSubmitEditing: () => isWhole && send?.(),
  };
}
