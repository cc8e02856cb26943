import { homeConnectionLayout } from './useHomeConnectionLayout';

test.each([
  [
    320,
    600,
    {
      twoPanes: false,
      isLow: false,
      horizontalPadding: 22,
      toggleWidth: 248,
      contentMaxWidth: 520,
      bottomPadding: 96,
    },
  ],
  [
    360,
    780,
    {
      twoPanes: false,
      isLow: false,
      horizontalPadding: 22,
      toggleWidth: 272,
      contentMaxWidth: 520,
      bottomPadding: 96,
    },
  ],
  [
    800,
    1200,
    {
      twoPanes: false,
      isLow: false,
      horizontalPadding: 32,
      toggleWidth: 300,
      contentMaxWidth: 520,
      bottomPadding: 96,
    },
  ],
  [
    1000,
    600,
    {
      twoPanes: true,
      isLow: false,
      horizontalPadding: 32,
      toggleWidth: 252,
      contentMaxWidth: 1040,
      bottomPadding: 96,
    },
  ],
  [
    844,
    390,
    {
      twoPanes: true,
      isLow: true,
      horizontalPadding: 32,
      toggleWidth: 220,
      contentMaxWidth: 1040,
      bottomPadding: 72,
    },
  ],
  [
    640,
    360,
    {
      twoPanes: true,
      isLow: true,
      horizontalPadding: 22,
      toggleWidth: 220,
      contentMaxWidth: 1040,
      bottomPadding: 72,
    },
  ],
])('in a window of %i × %i', (width, height, layout) => {
  expect(homeConnectionLayout(width, height)).toEqual(layout);
});
