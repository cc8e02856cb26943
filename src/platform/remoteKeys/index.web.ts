import { pressBack } from '../simulated/world';
import { nextBox, type Direction } from './nextBox';

/**
 * Where a browser plays a TV, its keyboard is the remote control: arrows move the focus, Enter presses (as in any
 * page), Escape goes back, and something has the focus at all times. On a TV the system sees to that.
 */
export function installRemoteKeys(): void {
  window.addEventListener('keydown', followKey, true);
  // An open window listens to Escape itself, and would close twice.
  window.addEventListener('keyup', (event) => event.key === 'Escape' && event.stopPropagation(), true);
  new MutationObserver(keepFocus).observe(document.body, { childList: true, subtree: true });
}

const ARROWS: ReadonlyMap<string, Direction> = new Map([
  ['ArrowLeft', 'left'],
  ['ArrowUp', 'up'],
  ['ArrowRight', 'right'],
  ['ArrowDown', 'down'],
]);

function followKey(event: KeyboardEvent): void {
  const direction = ARROWS.get(event.key);
  const isBack = event.key === 'Escape' && !document.querySelector('dialog[open]');
  if (!direction && !isBack) return;
  event.preventDefault();
  event.stopPropagation();
  if (direction) move(direction);
  else if (!event.repeat) pressBack();
}

/** The controls that can have the focus now: those of the window on top, if there is one. */
function controls(): HTMLElement[] {
  // A window that only fades away is inert.
  const isInUse = (element: Element) => !element.closest('[inert]');
  const top =
    document.querySelector('dialog[open]') ??
    [...document.querySelectorAll('[role="dialog"]')].filter(isInUse).at(-1);
  const found = (top ?? document).querySelectorAll<HTMLElement>('[tabindex="0"], a[href], button, input');
  return [...found].filter((one) => isInUse(one) && one.checkVisibility({ visibilityProperty: true }));
}

function focusOn(control: HTMLElement | undefined): void {
  control?.focus({ preventScroll: true });
  control?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

function move(direction: Direction): void {
  const all = controls();
  const current = all.find((control) => control === document.activeElement);
  if (!current) return focusOn(all[0]);
  const others = all.filter((control) => control !== current);
  const next = nextBox(
    current.getBoundingClientRect(),
    others.map((control) => control.getBoundingClientRect()),
    direction,
  );
  if (next >= 0) focusOn(others[next]);
  else if (direction === 'up' || direction === 'down') scrollOn(current, direction === 'down' ? 1 : -1);
}

/** Scrolls where no control follows: there may still be text to read. */
function scrollOn(from: HTMLElement, way: 1 | -1): void {
  let area = from.parentElement;
  while (area && (area.scrollHeight <= area.clientHeight || getComputedStyle(area).overflowY === 'visible')) {
    area = area.parentElement;
  }
  area?.scrollBy({ top: (way * area.clientHeight) / 2 });
}

const SETTLED_MS = 60;
let timer: ReturnType<typeof setTimeout> | undefined;

/** After a change of the page, once a new panel has had the time to place the focus itself. */
function keepFocus(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    const all = controls();
    if (!all.some((control) => control === document.activeElement)) focusOn(all[0]);
  }, SETTLED_MS);
}
