/*
 * Asks before signing out and adapts the warning to the account: guest, member or any other.
 * Opening the dialog also opens the support outbox, so that a draft or a message still being sent
 * adds a sentence about its loss. A confirmed sign-out closes the dialog once it succeeds; a
 * failure leaves it open with an error, ready for another try.
 */
import { useEffect, useState } from 'react';
import { isUnboundGuest } from '@/core/subscription';
import { useTranslation } from '@/i18n/useTranslation';
import { openOutbox, outbox, supportDraft } from '@/messaging/support/outbox';
import { AccountActionDialog } from '@/ui/AccountActionDialog';
import { useOneAtATime } from '@/ui/useOneAtATime';
import { useAuth } from '@/session/useAuth';
import { useStore } from '@/tools/store';

interface AccountLogoutDialogProps {
  onClose: () => void;
  /** Offered to a guest, whose account is lost with the device unless it is saved. */
  onSaveAccount: () => void;
}

export function AccountLogoutDialog({ onClose, onSaveAccount }: AccountLogoutDialogProps) {
  const { t } = useTranslation();
  const { logout, user, userRole } = useAuth();
  // Who joined somebody's subscription has no account of their own to save, or to sign in to again.
  const isMember = userRole === 'child';
  // Membership wins over guesthood, so a member isn't offered to save an account even when
  // `isUnboundGuest` holds.
  const isGuest = isUnboundGuest(user) && !isMember;
  const { busy, run } = useOneAtATime();
  const [failed, setFailed] = useState(false);
  const isWriting = useStore(supportDraft) !== '';
  const isSending = useStore(outbox, (state) => state.isSending);
  // `void` makes the effect return nothing, as React would take a returned value for a cleanup
  // function.
  useEffect(() => void openOutbox(), []);
  const messageForOthers = isGuest ? 'settings.alertLogoutGuest' : 'settings.alertLogoutUser';
  const message = t(isMember ? 'settings.alertLogoutMember' : messageForOthers);

  // Catches its own failure, so `run` sees a normal end and the button can be pressed again.
  const signOut = async () => {
    setFailed(false);
    try {
      await logout();
      onClose();
    } catch {
      setFailed(true);
    }
  };

  return (
    <AccountActionDialog
      visible
      title={t('settings.alertLogoutTitle')}
      message={isWriting || isSending ? `${message} ${t('settings.alertLogoutDraft')}` : message}
      action={t('common.logout')}
      busy={busy}
      error={failed ? t('common.tryLater') : null}
      onClose={onClose}
      onConfirm={() => void run(signOut)}
      alternateAction={
        isGuest
          ? {
              label: t('accountAccess.saveAccount'),
              // Closes first, so the dialog doesn't stand over what `onSaveAccount` opens.
              onPress: () => {
                onClose();
                onSaveAccount();
              },
            }
          : undefined
      }
    />
  );
}
