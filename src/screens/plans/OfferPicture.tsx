import { useWindowMetrics } from '@/platform/appearance';
import type { IconName } from '@/ui/icons';
import { IconDisc } from '@/ui/IconDisc';

/** Left out in a low window, where the prices need the room. */
export function OfferPicture({ name }: { name: IconName }) {
  const { height } = useWindowMetrics();
  return height < 700 ? null : <IconDisc name={name} />;
}
