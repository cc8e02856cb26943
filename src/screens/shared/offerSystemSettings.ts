import type { Translate } from '@/i18n/useTranslation';
import { showAlert } from '@/platform/alerts';
import { links } from '@/platform/links';

interface Offer {
  title: string;
  text?: string;
  onAccept?: () => void;
}

/** Offers to open the device's settings, for what only the user can allow, and only there. */
export function offerSystemSettings(t: Translate, { title, text, onAccept }: Offer): void {
  const open = () => {
    onAccept?.();
    links.openSettings().catch(() => undefined);
  };
  showAlert(title, text, [
    { text: t('common.cancel'), style: 'cancel' },
    { text: t('common.settings'), onPress: open },
  ]);
}
