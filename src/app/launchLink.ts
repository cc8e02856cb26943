import { links } from '@/platform/links';

let isWaiting = true;

/** A new start of the interface has a launch link of its own; a reload after an error has not. */
export function expectLaunchLink(): void {
  isWaiting = true;
}

/** The link that started the application, once: an old "disconnect" must not act on today's tunnel. */
export async function takeLaunchLink(): Promise<string | null> {
  if (!isWaiting) return null;
  isWaiting = false;
  return links.getInitialURL().catch(() => null);
}
