import { View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { CRText } from '@/ui/CRText';

/** Stands beside the control that it is about, and is read out when it appears. */
export function ErrorLine({ errorKey }: { errorKey: string | null }) {
  const { t } = useTranslation();
  return errorKey ? (
    <View role="alert" aria-live="polite">
      <CRText tone="danger">{t(errorKey)}</CRText>
    </View>
  ) : null;
}
