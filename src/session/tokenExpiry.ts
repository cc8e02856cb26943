import { storage } from '@/core/storage';

/** The payload of a JSON Web Token; the signature is the backend's to check. */
export function parseJWT(token: string): Record<string, unknown> | null {
  const parts = token.split('.');
  if (parts.length !== 3) return null;
  try {
    const base64 = parts[1]!.replace(/-/g, '+').replace(/_/g, '/');
    const bytes = atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='));
    const utf8 = [...bytes].map((byte) => `%${byte.charCodeAt(0).toString(16).padStart(2, '0')}`).join('');
    const payload: unknown = JSON.parse(decodeURIComponent(utf8));
    return typeof payload === 'object' ? (payload as Record<string, unknown> | null) : null;
  } catch {
    return null;
  }
}

/** Milliseconds since the epoch, or null when the token names no time. */
export function getTokenExpirationTime(token: string): number | null {
  const exp = Number(parseJWT(token)?.exp);
  return exp ? exp * 1000 : null;
}

export function isTokenExpired(token: string): boolean {
  const expiresAt = getTokenExpirationTime(token);
  return expiresAt === null || expiresAt < Date.now();
}

/** Whether the device can still speak for whoever was signed in here, be it after a renewal. */
export async function hasUsableToken(): Promise<boolean> {
  const token = await storage.getAuthToken();
  if (token === null) return false;
  return !isTokenExpired(token) || Boolean(await storage.getRefreshToken());
}
