/*
 * Checks the pure layout function against complete expected results for six window sizes, upright
 * and on their side, without rendering a hook.
 */
import { homeConnectionLayout } from './useHomeConnectionLayout';

// The rows reach both ends of the clamps: 320 wide leaves 320 - 44 - 44 = 232, raised to 248; 360
// leaves 272 as it is; 800 is cut to 300. At 640 × 360 the height alone brings two panes, since
// the width is under 700 and so the padding stays 22.
test.each([
  [
    320,
    600,
    {
      twoPanes: false,
      isLow: false,
      messagesAbove: 1,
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
      messagesAbove: 2,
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
      messagesAbove: 2,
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
      messagesAbove: 0,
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
      messagesAbove: 0,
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
      messagesAbove: 0,
      horizontalPadding: 22,
      toggleWidth: 220,
      contentMaxWidth: 1040,
      bottomPadding: 72,
    },
  ],
])('in a window of %i × %i', (width, height, layout) => {
  expect(homeConnectionLayout(width, height)).toEqual(layout);
});
