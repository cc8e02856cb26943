/** Stands in empty fields. */
export const EMAIL_EXAMPLE = 'name@example.com';

export function normalizeEmail(text: string): string {
  return text.trim().toLowerCase();
}

/** Finds slips of the finger; whether the address exists, the mail tells. */
export function isValidEmail(text: string): boolean {
  return /^\S+@\S+\.\S+$/.test(text);
}
