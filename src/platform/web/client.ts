/**
 * One browser can play several devices: "?device=tablet" has its own storage, tunnel and installation.
 * Without the parameter it is the device "phone".
 */
export function clientName(): string {
  const name = new URLSearchParams(globalThis.location?.search ?? '').get('device') ?? 'phone';
  return /^[a-z0-9-]{1,32}$/i.test(name) ? name.toLowerCase() : 'phone';
}
