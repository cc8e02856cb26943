/*
 * Puts the account tab together and holds the state its parts share. The shown account decides
 * which cards, rows and dialogs appear, and the sections report presses through callbacks that
 * open a dialog or navigate. One renewal object serves both the row in the access section and the
 * renewal dialog, so a press on the row can show up in the dialog. Results of copying and of the
 * renewal come back as a notice in a toast, and errors of the Telegram linking get a toast of
 * their own.
 */
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import type { TextKey } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { leaveGuestAccount } from '@/navigation/leaveGuestAccount';
import { copyText } from '@/platform/clipboard';
import { LogoutButton } from '@/screens/shared/LogoutButton';
import { AccountLogoutDialog } from '@/screens/shared/LogoutConfirmation';
import { useTelegramWay } from '@/screens/shared/useTelegramWay';
import { useAccountId } from '@/session/useAccountId';
import { CRButton } from '@/ui/CRButton';
import { CRCard } from '@/ui/CRCard';
import { CRRefreshControl } from '@/ui/CRRefreshControl';
import { CRRow } from '@/ui/CRRow';
import { CRTabScreen } from '@/ui/CRTabScreen';
import { CRText } from '@/ui/CRText';
import { triggerHaptic } from '@/ui/haptics';
import { Toast } from '@/ui/Toast';
import { Fonts } from '@/ui/tokens';
import { AccountIdentitiesDialog } from './AccountIdentitiesDialog';
import { IdentityCard } from './IdentityCard';
import { PaymentMethodDialog } from './PaymentMethodDialog';
import { AccessSection, BindingsSection, Section, SecuritySection } from './ProfileSections';
import { hasSavedMethod, paymentMethodText } from './profileTexts';
import { RenewalDialog, useRenewal } from './RenewalDialog';
import { useProfileRefresh } from './useProfileRefresh';
import { useShownAccount } from './useShownAccount';

/** The account tab: who is signed in, what access there is, and the ways to everything about the account. */
export function ProfileScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // The flags decide what is offered, and user can be null, which is why renaming is tied to a
  // check for it.
  const account = useShownAccount();
  const { user, subscription, isOwner, isMember, isGuestView } = account;
  // Takes the account id and the subscription as its inputs. The device count may be undefined,
  // which the access section shows as dots.
  const { deviceCount, isRefreshing, pullToRefresh } = useProfileRefresh(useAccountId(), subscription);
  // Kept here and not in the bindings section because its error is shown in this screen's overlay.
  const telegram = useTelegramWay(true);
  // One slot: a newer notice replaces the one on show. It holds a text key, so the words are
  // looked up at each render.
  const [notice, setNotice] = useState<{ type: 'success' | 'error'; textKey: TextKey } | null>(null);
  // setNotice stays the same function between renders, so a renewal that holds an earlier callback
  // still reaches this state.
  const renewal = useRenewal((type, textKey) => setNotice({ type, textKey }));
  // A single value, so at most one of these three is open. The renewal dialog isn't among them, as
  // its visibility comes from the renewal's own store.
  const [dialog, setDialog] = useState<'logout' | 'identities' | 'paymentMethod' | null>(null);

  const closeDialog = () => setDialog(null);
  const showPaymentMethod = () => setDialog('paymentMethod');
  // Used by the guest card, the logout dialog and the sections below, so they lead to the same
  // screen with the same intent.
  const saveAccount = () => navigation.navigate('AccountAccess', { intent: 'save' });
  // Handed to leaveGuestAccount as a callback and not called directly, so that function decides
  // when the sign-in screen opens.
  const openSignIn = () => navigation.navigate('AccountAccess', { intent: 'login' });
  // The copy is awaited first, so a copy that fails gives neither the haptic nor the success
  // notice. The row offers this only when there is an id.
  const copyAccountId = async () => {
    await copyText(String(account.id));
    triggerHaptic('selection');
    setNotice({ type: 'success', textKey: 'common.copiedToClipboard' });
  };

  // Dialogs for owners check isOwner as well as the dialog value, so they disappear if the account
  // on show stops being an owner's. The account id as key remounts the identity card and the
  // identities dialog when the account changes, which drops a half-typed name or other local state
  // of the previous one. Without an id, the last row has neither a value nor a press.
  return (
    <CRTabScreen
      eyebrow={t('profile.eyebrow')}
      title={t('profile.title')}
      keyboardAware
      refreshControl={<CRRefreshControl refreshing={isRefreshing} onRefresh={pullToRefresh} />}
      overlay={
        <>
          {dialog === 'logout' ? (
            <AccountLogoutDialog onClose={closeDialog} onSaveAccount={saveAccount} />
          ) : null}
          {isOwner && dialog === 'identities' ? (
            <AccountIdentitiesDialog key={account.id} onClose={closeDialog} />
          ) : null}
          {isOwner ? <RenewalDialog renewal={renewal} subscription={subscription} /> : null}
          {isOwner && dialog === 'paymentMethod' ? (
            <PaymentMethodDialog
              currentMethod={paymentMethodText(subscription, t)}
              hasSavedMethod={hasSavedMethod(subscription)}
              onClose={closeDialog}
              onSupport={() => {
                // Closed before leaving, or the dialog would still be open on return to the tab.
                closeDialog();
                navigation.navigate('Support');
              }}
            />
          ) : null}
          {notice ? (
            <Toast type={notice.type} message={t(notice.textKey)} onHide={() => setNotice(null)} />
          ) : null}
          {telegram.errorKey ? (
            <Toast type="error" message={t(telegram.errorKey)} onHide={() => telegram.setErrorKey(null)} />
          ) : null}
        </>
      }
    >
      {isGuestView ? (
        <CRCard padding={14} style={styles.guest}>
          <CRText tone="primary" style={styles.guestTitle}>
            {t('accountAccess.profileTitle')}
          </CRText>
          <CRText>{t('accountAccess.profileBody')}</CRText>
          <CRButton size="md" icon="mail" title={t('accountAccess.saveAccount')} onPress={saveAccount} />
          <CRButton
            size="md"
            kind="ghost"
            title={t('auth.signIn')}
            onPress={() => void leaveGuestAccount(openSignIn)}
          />
        </CRCard>
      ) : null}

      <IdentityCard
        key={account.id}
        user={user}
        isGuestView={isGuestView}
        canRename={user !== null && !isMember}
      >
        {isOwner ? (
          <CRButton
            kind="soft"
            size="md"
            title={t('identities.title')}
            onPress={() => setDialog('identities')}
          />
        ) : null}
      </IdentityCard>

      <AccessSection
        account={account}
        deviceCount={deviceCount}
        renewal={renewal}
        onPaymentMethod={showPaymentMethod}
      />
      <BindingsSection
        account={account}
        telegram={telegram}
        onSaveAccount={saveAccount}
        onPaymentMethod={showPaymentMethod}
      />
      <SecuritySection isMember={isMember} onSaveAccount={saveAccount} />

      <Section title={t('profile.serviceSection')}>
        <CRRow
          icon="key"
          label={t('profile.accountId')}
          sub={t('profile.accountIdSub')}
          value={account.id ? String(account.id) : undefined}
          monoValue
          pressIcon="copy"
          onPress={account.id ? copyAccountId : undefined}
          last
        />
      </Section>

      <LogoutButton onPress={() => setDialog('logout')} />
    </CRTabScreen>
  );
}

const styles = StyleSheet.create({
  guest: { gap: 10 },
  guestTitle: { fontSize: 16, lineHeight: 22, fontWeight: '700', fontFamily: Fonts.bodySemibold },
});
