/*
 * Draws Apple's sign-in button with the caller's flags and handler, or nothing where the native
 * module is missing, so callers needn't check for it themselves.
 */
import { useTranslation } from '@/i18n/useTranslation';
import { AppleSignInNativeModule } from '@/platform/appleSignIn';
import { CRButton } from '@/ui/CRButton';

interface AppleButtonProps {
  loading: boolean;
  disabled: boolean;
  onPress: () => void;
}

/** Stands only where Apple's service does. */
export function AppleButton(props: AppleButtonProps) {
  const { t } = useTranslation();
  return AppleSignInNativeModule ? (
    <CRButton kind="ink" icon="apple" title={t('auth.appleSignIn')} {...props} />
  ) : null;
}
