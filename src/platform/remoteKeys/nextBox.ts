export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export type Direction = 'left' | 'up' | 'right' | 'down';

/**
 * Where an arrow key leads from `start`, as an index into `boxes`, or -1. A TV's system looks for it in the same way,
 * so that a layout that works here works there.
 */
export function nextBox(start: Box, boxes: readonly Box[], direction: Direction): number {
  const from = along(start, direction);
  const isSideways = direction === 'left' || direction === 'right';
  let best = -1;
  boxes.forEach((box, index) => {
    const to = along(box, direction);
    if (to.near <= from.near || to.far <= from.far) return;
    if (best < 0 || isBetter(from, to, along(boxes[best]!, direction), isSideways)) best = index;
  });
  return best;
}

/** A box as seen by somebody who walks in the direction: where it begins and ends, and its two sides. */
interface Span {
  near: number;
  far: number;
  low: number;
  high: number;
}

function along({ left, top, right, bottom }: Box, direction: Direction): Span {
  switch (direction) {
    case 'right':
      return { near: left, far: right, low: top, high: bottom };
    case 'left':
      return { near: -right, far: -left, low: top, high: bottom };
    case 'down':
      return { near: top, far: bottom, low: left, high: right };
    case 'up':
      return { near: -bottom, far: -top, low: left, high: right };
  }
}

function isBetter(from: Span, one: Span, other: Span, isSideways: boolean): boolean {
  if (beatsByLane(from, one, other, isSideways)) return true;
  return !beatsByLane(from, other, one, isSideways) && distance(from, one) < distance(from, other);
}

/** What lies straight ahead comes before what lies beside the way, unless that is much nearer up or down. */
function beatsByLane(from: Span, one: Span, other: Span, isSideways: boolean): boolean {
  const isAhead = ({ low, high }: Span) => high > from.low && low < from.high;
  if (!isAhead(one) || isAhead(other)) return false;
  if (isSideways || other.near < from.far) return true;
  return one.near - from.far < Math.max(1, other.far - from.far);
}

function distance(from: Span, to: Span): number {
  const ahead = Math.max(0, to.near - from.far);
  const aside = (from.low + from.high - to.low - to.high) / 2;
  return 13 * ahead ** 2 + aside ** 2;
}
