import type { LucideProps } from 'lucide-react-native';
import { Path, Svg } from '@/platform/svg';

/** The icon set has no brand marks; this paper plane is drawn in its manner. */
export function Telegram({ color, ...frame }: LucideProps) {
  const stroke = { stroke: color, strokeWidth: 2, strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
  return (
    <Svg viewBox="0 0 24 24" fill="none" {...frame}>
      <Path
        {...stroke}
        d="M21.4 3.6 2.7 10.8c-.8.3-.8 1.4 0 1.7l4.6 1.5 1.9 5.8c.2.7 1.1.9 1.6.4l2.6-2.6 4.6 3.4c.6.4 1.4.1 1.6-.6L22.7 4.7c.2-.8-.6-1.4-1.3-1.1Z"
      />
      <Path {...stroke} d="m7.3 14 9.9-6.1-6.8 7.5" />
    </Svg>
  );
}
