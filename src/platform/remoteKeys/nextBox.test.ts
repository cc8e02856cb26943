/*
 * Walks a fixed layout with `nextBox` and compares the names of the boxes reached.
 */
import { nextBox, type Box, type Direction } from './nextBox';

const box = (left: number, top: number, width: number, height: number): Box => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
});

/** A wide button beside a column of two that is higher, over a row of three. */
const BOXES = {
  main: box(40, 280, 600, 60),
  aside1: box(700, 80, 200, 50),
  aside2: box(700, 300, 200, 50),
  row1: box(40, 400, 280, 50),
  row2: box(340, 400, 280, 50),
  row3: box(700, 400, 200, 50),
};
type Name = keyof typeof BOXES;

// From `main` down, `row1` and `row2` both begin 60 below, but their centres lie 160 and 140 from
// its own, so `row2` wins.
test.each<[Name, Direction, Name | undefined]>([
  ['main', 'right', 'aside2'],
  ['aside1', 'left', 'main'],
  ['aside1', 'down', 'aside2'],
  ['aside2', 'down', 'row3'],
  ['main', 'down', 'row2'],
  ['row2', 'up', 'main'],
  ['row2', 'left', 'row1'],
  ['row1', 'left', undefined],
  ['row3', 'down', undefined],
])('from %s the key "%s" leads to %s', (from, direction, to) => {
  const others = (Object.keys(BOXES) as Name[]).filter((name) => name !== from);
  const next = nextBox(
    BOXES[from],
    others.map((name) => BOXES[name]),
    direction,
  );
  // The index counts within `others`, and -1 finds nothing there, which gives the expected
  // `undefined`.
  expect(others[next]).toBe(to);
});
