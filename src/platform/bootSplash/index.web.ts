/** The page's own splash, which index.html draws before any script has run. */
export const bootSplash = {
  async hide({ fade }: { fade: boolean }): Promise<void> {
    const splash = document.getElementById('boot-splash');
    if (!splash) return;
    if (fade) {
      splash.style.opacity = '0';
      setTimeout(() => splash.remove(), 220);
    } else splash.remove();
  },
};
