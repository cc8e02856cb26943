import { pressBack, world } from '../simulated/world';

export const backKey = {
  subscribe(handler: () => boolean): () => void {
    world.backHandlers.push(handler);
    return () => {
      const index = world.backHandlers.lastIndexOf(handler);
      if (index >= 0) world.backHandlers.splice(index, 1);
    };
  },
};

/** The browser's own button plays the key: it leaves the page only when nobody takes it. */
function followBrowserButton(): void {
  const stay = () => window.history.pushState(null, '');
  // Browsers pass over entries that a page adds before its user has done anything.
  window.addEventListener('pointerdown', stay, { once: true });
  window.addEventListener('popstate', () => {
    if (pressBack()) stay();
    else window.history.back();
  });
}

followBrowserButton();
