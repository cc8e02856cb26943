/** What a browser's own controls do by themselves and drawn ones don't. */
export function installKeyboardUse(): void {
  document.addEventListener('keydown', pressBySpace);
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement) trail = [...trail.slice(1 - TRAIL_LENGTH), target];
  });
}

/** Buttons know the Space key already. */
const WORKED_BY_SPACE = ['switch', 'checkbox', 'radio', 'tab'];

function pressBySpace(event: KeyboardEvent): void {
  const { target, key, repeat } = event;
  if (key !== ' ' || !(target instanceof HTMLElement)) return;
  if (!WORKED_BY_SPACE.includes(target.getAttribute('role') ?? '')) return;
  // Otherwise Space scrolls the page.
  event.preventDefault();
  if (!repeat) target.click();
}

const TRAIL_LENGTH = 20;
/** The controls that had the focus, the latest last. */
let trail: HTMLElement[] = [];

/** After a screen has closed: back to where the user was on the one below it. */
export function returnFocus(): void {
  requestAnimationFrame(() => {
    const { activeElement } = document;
    if (activeElement && activeElement !== document.body && activeElement.checkVisibility()) return;
    trail.findLast((element) => element.checkVisibility())?.focus({ preventScroll: true });
  });
}
