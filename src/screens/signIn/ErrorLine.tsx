import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { CRText } from '@/ui/CRText';
import { LiveRegion } from '@/ui/LiveRegion';

/** Stands beside the control that it is about, and is read out when it appears. */
export function ErrorLine({ errorKey }: { errorKey: TextKey | null }) {
  const { t } = useTranslation();
  return errorKey ? (
    <LiveRegion role="alert">
      <CRText tone="danger">{t(errorKey)}</CRText>
    </LiveRegion>
  ) : null;
}
