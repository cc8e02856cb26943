import type { StyleProp, ViewStyle } from 'react-native';
import { clearInAppSurface, useInAppSurface } from '@/messaging/engagement/surfaces';
import type { SlotSurface } from '@/messaging/inAppMessages';
import { InAppBanner } from './InAppBanner';
import { InAppCard } from './InAppCard';
import { InAppToast } from './InAppToast';

interface InAppSlotProps {
  surface: SlotSurface;
  /** Places the banner or the card on its page. A toast ignores it, since it floats above all pages. */
  style?: StyleProp<ViewStyle>;
}

const PRESENTATIONS = { toast: InAppToast, inline_banner: InAppBanner, home_card: InAppCard };

/** The place of a surface on a screen: empty until the service has a message for it. */
export function InAppSlot({ surface, style }: InAppSlotProps) {
  const message = useInAppSurface(surface);
  if (!message) return null;
  const Presentation = PRESENTATIONS[surface];
  return (
    <Presentation
      key={message.key}
      message={message}
      onFinished={() => clearInAppSurface(surface)}
      style={style}
    />
  );
}
