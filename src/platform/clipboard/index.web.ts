import { world } from '../simulated/world';

/** A page without the permission to copy still counts as copied: `window.device` shows the text. */
export async function copyText(text: string): Promise<void> {
  world.copied = text;
  await navigator.clipboard?.writeText(text).catch(() => undefined);
}
