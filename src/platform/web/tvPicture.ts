/** Whatever its resolution, a TV's picture is this wide in the units of the interface. */
const WIDTH = 960;

export const pictureScale = (windowWidth: number) => windowWidth / WIDTH;

/** Shows the page in the size that it has on a TV. */
export function installTvPicture(): void {
  const fit = () => document.documentElement.style.setProperty('zoom', String(pictureScale(innerWidth)));
  fit();
  window.addEventListener('resize', fit);
  const style = document.createElement('style');
  // The focused control gets a ring that is seen from across the room. Its own style counts more.
  style.textContent =
    ':where(:focus) { outline: 4px solid #f5f7fb; outline-offset: 3px; scroll-margin: 48px }';
  document.head.append(style);
}
