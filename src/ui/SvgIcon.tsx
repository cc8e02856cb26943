import { createElement } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { layoutDirection } from '@/platform/layoutDirection';
import { ICONS, type IconName } from './icons';

export type { IconName } from './icons';

interface SvgIconProps {
  name: IconName;
  size?: number;
  color?: string;
  /** The shape itself in the colour, not only its outline. */
  filled?: boolean;
  width?: number;
  height?: number;
  style?: StyleProp<ViewStyle>;
}

/** They point along the reading direction. */
const DIRECTIONAL: ReadonlySet<string> = new Set([
  'chevron-right',
  'chevron-left',
  'arrow-right',
  'arrow-left',
  'right',
  'left',
]);
const MIRRORED: ViewStyle = { transform: [{ scaleX: -1 }] };

/** An icon of the set; a name without a drawing draws nothing. */
export function SvgIcon(props: SvgIconProps) {
  const { name, size = 24, color = '#000', filled = false, width, height, style } = props;
  if (!Object.hasOwn(ICONS, name)) return null;
  const mirrored = DIRECTIONAL.has(name) && layoutDirection.isRTL();
  return createElement(ICONS[name], {
    color,
    ...(filled && { fill: color }),
    width: width || size,
    height: height || size,
    'aria-hidden': true, // what it stands for is said by the text or the control around it
    style: mirrored ? [MIRRORED, style] : style,
  });
}
