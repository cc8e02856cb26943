import type { DeviceHandle } from '../src/platform/web/deviceHandle';

/** What runs inside the page: the hand of somebody who presses whatever is there, and the eye that reads the result. */

type Hand = { device: DeviceHandle };

export interface Seen {
  /** What the home tab says, if it is in sight. */
  says: 'protected' | 'not protected' | null;
  hasTunnel: boolean;
  /** Everything that can be read, without what stands in fields. */
  text: string;
  fields: string[];
}

export interface Press {
  /** Which of the controls in reach. */
  n: number;
  /** Names of the controls that lead to an aim, the nearest to it last; without it any control will do. */
  way?: readonly string[];
}

/** Presses one of the controls that a finger can reach now, and returns its name. */
export function pressSomething({ n, way }: Press): string | null {
  const controls = '[role=button],[role=switch],[role=tab],[role=radio],[role=checkbox],[role=link],button';
  const reachable: HTMLElement[] = [];
  for (const element of Array.from(document.querySelectorAll<HTMLElement>(controls))) {
    const box = element.getBoundingClientRect();
    const x = box.left + box.width / 2;
    const y = box.top + box.height / 2;
    const hit = document.elementFromPoint(x, y);
    // In another language nobody here would find their way.
    if (element.innerText.startsWith('Language')) continue;
    if (hit && (element.contains(hit) || hit.contains(element)) && element.ariaDisabled !== 'true') {
      reachable.push(element);
    }
  }
  // The payment provider's page lies in a frame.
  const frame = document.querySelector('iframe');
  const page = frame && frame.contentDocument;
  if (page) reachable.push(...Array.from(page.querySelectorAll<HTMLElement>('form:not([hidden]) button, a')));
  const nameOf = (element: HTMLElement) =>
    (element.ariaLabel || element.innerText || element.tagName).replace(/\s+/g, ' ').trim();
  const named = (name: string) => reachable.filter((one) => new RegExp(name).test(nameOf(one)));
  const choice = way ? (way.map(named).findLast(({ length }) => length > 0) ?? []) : reachable;
  const chosen = choice[n % Math.max(1, choice.length)];
  if (!chosen) return null;
  const name = nameOf(chosen);
  chosen.click();
  return name.slice(0, 60);
}

/** Types into the n-th field in sight, or into the empty one of that name; returns the field's name. */
export function typeSomething({
  n = 0,
  text,
  into,
}: {
  n?: number;
  text: string;
  into?: string;
}): string | null {
  const fields = Array.from(document.querySelectorAll<HTMLInputElement>('input, textarea')).filter(
    (field) =>
      !field.readOnly &&
      !field.disabled &&
      field.checkVisibility() &&
      (!into || (field.ariaLabel === into && !field.value)),
  );
  const field = fields[n % Math.max(1, fields.length)];
  if (!field) return null;
  const prototype = field.tagName === 'INPUT' ? HTMLInputElement.prototype : HTMLTextAreaElement.prototype;
  const { set } = Object.getOwnPropertyDescriptor(prototype, 'value')!;
  field.focus();
  set!.call(field, text);
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return field.ariaLabel || field.placeholder;
}

/** What stands in the field of that name; null where the page has moved on. */
export function readField(name: string): string | null {
  const field = Array.from(document.querySelectorAll<HTMLInputElement>('input, textarea')).find(
    (one) => one.checkVisibility() && (one.ariaLabel || one.placeholder) === name,
  );
  return field ? field.value : null;
}

export function look(): Seen {
  const { device } = window as unknown as Hand;
  let says: Seen['says'] = null;
  for (const status of Array.from(document.querySelectorAll<HTMLElement>('[aria-live=polite]'))) {
    if (!status.checkVisibility()) continue;
    const words = status.innerText.trim();
    if (words === 'Protected') says = 'protected';
    if (words === 'Not protected') says = 'not protected';
  }
  return {
    says,
    hasTunnel: device.vpn.connectedUri() !== null,
    text: document.body.innerText,
    fields: Array.from(document.querySelectorAll<HTMLInputElement>('input, textarea'), ({ value }) => value),
  };
}
