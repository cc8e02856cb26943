/** Halves of a surrogate pair, as a cut through an emoji leaves them. They can't be percent-encoded. */
export const HALF_CHARACTERS = /[\uD800-\uDFFF]/gu;

/** Shortens a text, but never in the middle of an emoji. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}
