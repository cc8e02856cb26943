/*
 * Asks for confirmation before signing out, stays open with an error when logout fails, and can
 * offer a guest to save the account instead.
 */
import { useRef, useState } from 'react';
import { useTranslation } from '@/i18n/useTranslation';
import { AccountActionDialog } from '@/ui/AccountActionDialog';
import { useAuth } from './useAuth';

interface AccountLogoutDialogProps {
  onClose: () => void;
  /** Given for a guest, whose account is lost with the device unless it is saved. */
  onSaveAccount?: () => void;
}

export function AccountLogoutDialog({ onClose, onSaveAccount }: AccountLogoutDialogProps) {
  const { t } = useTranslation();
  const { logout } = useAuth();
  const running = useRef(false);
  const [busy, setBusy] = useState(false);
  const [failed, setFailed] = useState(false);

  const signOut = async () => {
    // Two quick presses come before the dialog has been drawn as busy.
    if (running.current) return;
    running.current = true;
    setBusy(true);
    setFailed(false);
    try {
      await logout();
      // Reached only when logout has succeeded; a rejection leaves the dialog open for another
      // try.
      onClose();
    } catch {
      setFailed(true);
    }
    // Runs after a failure too, since the catch ends it there; otherwise the guard above would
    // refuse every later press.
    running.current = false;
    setBusy(false);
  };

  return (
    <AccountActionDialog
      visible
      title={t('settings.alertLogoutTitle')}
      message={t(onSaveAccount ? 'settings.alertLogoutGuest' : 'settings.alertLogoutUser')}
      action={t('common.logout')}
      busy={busy}
      error={failed ? t('common.tryLater') : null}
      onClose={onClose}
      onConfirm={() => void signOut()}
      alternateAction={
        onSaveAccount && {
          label: t('accountAccess.saveAccount'),
          // Closes this dialog first and then hands over to the caller; nothing is signed out on
          // this way.
          onPress: () => {
            onClose();
            onSaveAccount();
          },
        }
      }
    />
  );
}
