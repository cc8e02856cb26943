/*
 * Draws the gift box as a decorative vector picture, hidden from screen readers. Later shapes
 * cover earlier ones, so their order matters: shadow, box, ribbon, lid, bow, knot, then the
 * confetti.
 */
import { Circle, Path, Svg } from '@/platform/svg';
import { useTheme } from '@/ui/theme';

/**
 * Fixed, like the colours of the box, while the shadow and some of the confetti follow the theme.
 */
const RIBBON = '#FFC65C';
const RIBBON_SHADE = '#F0A93A';

/** A wrapped box with a bow. */
export function Present({ size = 128 }: { size?: number }) {
  const { theme } = useTheme();
  // The height keeps the ratio of the view box: a size of 128 gives 112. The dark strip starts at
  // 68 and the lid ends at 71, so the strip shows as a shadow beneath it.
  return (
    <Svg viewBox="0 0 160 140" width={size} height={(size * 140) / 160} aria-hidden>
      <Path d="M80 122c34 0 58 3 58 7s-24 7-58 7-58-3-58-7 24-7 58-7z" fill={theme.primarySubtle} />
      <Path d="M36 68h88v52a10 10 0 0 1-10 10H46a10 10 0 0 1-10-10z" fill="#6C55E5" />
      <Path d="M36 68h88v10H36z" fill="#5742C7" />
      <Path d="M70 68h20v62H70z" fill={RIBBON} />
      <Path d="M70 68h20v10H70z" fill={RIBBON_SHADE} />
      <Path d="M34 46h92a7 7 0 0 1 7 7v11a7 7 0 0 1-7 7H34a7 7 0 0 1-7-7V53a7 7 0 0 1 7-7z" fill="#8472EC" />
      <Path d="M69 46h22v25H69z" fill={RIBBON} />
      <Path d="M80 44C73 22 47 10 42 24c-5 13 18 22 38 20z" fill={RIBBON} />
      <Path d="M80 44c7-22 33-34 38-20 5 13-18 22-38 20z" fill={RIBBON} />
      <Path d="M76 41c-6-12-20-19-24-12-3 7 10 13 24 12z" fill={RIBBON_SHADE} />
      <Path d="M84 41c6-12 20-19 24-12 3 7-10 13-24 12z" fill={RIBBON_SHADE} />
      <Circle cx={80} cy={43} r={8} fill={RIBBON} />
      <Circle cx={14} cy={52} r={4} fill={theme.success} />
      <Circle cx={146} cy={36} r={5} fill={theme.accentLight} />
      <Circle cx={24} cy={14} r={3} fill={RIBBON} />
      <Circle cx={136} cy={8} r={3} fill={theme.success} />
      <Path d="m150 78 3 6 6 3-6 3-3 6-3-6-6-3 6-3z" fill={RIBBON} />
      <Path d="m10 84 2 5 5 2-5 2-2 5-2-5-5-2 5-2z" fill={theme.accentLight} />
    </Svg>
  );
}
