/*
 * Renders a modal that names the payment method in use and lets the user add or replace it. The
 * work is done by a binding object: an effect opens it, the buttons call bind or openPage on it,
 * and its store feeds back availability, progress, success and errors, from which the view is
 * chosen. Closing and asking for support go to the caller's callbacks.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { useAuth } from '@/session/useAuth';
import { useForSession } from '@/session/useForSession';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { InlineBanner } from '@/ui/InlineBanner';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';
import { radius } from '@/ui/tokens';
import { createCardBinding } from './cardBinding';

/**
 * The caller mounts the dialog to show it and unmounts it to hide it, since the modal inside is
 * always visible.
 */
interface PaymentMethodDialogProps {
  /** What the saved method is called. */
  currentMethod: string;
  /**
   * When false, currentMethod isn't shown at all, and the main button offers to add a method, not
   * to replace one.
   */
  hasSavedMethod: boolean;
  onClose: () => void;
  onSupport: () => void;
}

/** Shows what pays the automatic renewal, and binds another card on the provider's page. */
export function PaymentMethodDialog(props: PaymentMethodDialogProps) {
  const { currentMethod, hasSavedMethod, onClose, onSupport } = props;
  const { t } = useTranslation();
  const { sunken, inkSoft } = useRedesignTokens();
  const { applySubscriptionUpdate, refreshSubscription } = useAuth();
  // The two session functions go into the binding when it is made, so the dialog itself never
  // touches the subscription.
  const binding = useForSession(() => createCardBinding({ applySubscriptionUpdate, refreshSubscription }));
  // The arrow hands open's result to React, which runs a returned function as cleanup when the
  // binding is replaced or the dialog unmounts.
  useEffect(() => binding.open(), [binding]);
  // isAvailable has three states: null keeps the main button loading, false puts the support
  // button in its place, and true allows binding.
  const { isAvailable, pending, busy, hasChanged, errorKey } = useStore(binding.state);

  // A successful change outranks the other states and hides the binding buttons. With isAvailable
  // true and pending true, the text is the pending one, the main button reads as a check, and a
  // second button opens the page again. While busy, both the modal's own dismissal and the close
  // button are blocked.
  return (
    <AdaptiveModal
      visible
      scrollable
      dismissible={!busy}
      accessibilityLabel={t('profile.paymentMethod')}
      onClose={onClose}
    >
      <View style={styles.content}>
        <CRTitle size="sm" heading>
          {t('profile.paymentMethod')}
        </CRTitle>
        <View style={[styles.card, { backgroundColor: sunken }]}>
          <SvgIcon name="credit-card" size={24} color={inkSoft} />
          <View style={styles.texts}>
            <CRText tone="primary" strong>
              {hasSavedMethod ? currentMethod : t('profile.paymentMethodNone')}
            </CRText>
            <CRText>
              {t(hasSavedMethod ? 'profile.paymentMethodUsage' : 'profile.paymentMethodCurrent')}
            </CRText>
          </View>
        </View>
        {hasChanged ? (
          <InlineBanner type="success" message={t('profile.paymentMethodChanged')} style={styles.banner} />
        ) : (
          <>
            <CRText>
              {t(
                isAvailable === false
                  ? 'profile.paymentMethodUnavailable'
                  : pending
                    ? 'profile.paymentMethodPending'
                    : 'profile.paymentMethodBindingBody',
              )}
            </CRText>
            {errorKey ? <InlineBanner type="error" message={t(errorKey)} style={styles.banner} /> : null}
            {isAvailable === false ? (
              <CRButton icon="headset" title={t('profile.paymentMethodSupport')} onPress={onSupport} />
            ) : (
              <CRButton
                title={t(
                  pending
                    ? 'profile.paymentMethodCheck'
                    : hasSavedMethod
                      ? 'profile.paymentMethodReplace'
                      : 'profile.paymentMethodAdd',
                )}
                loading={busy || isAvailable === null}
                onPress={() => void binding.bind()}
              />
            )}
            {pending ? (
              <CRButton
                kind="soft"
                size="md"
                title={t('profile.paymentMethodOpenPage')}
                disabled={busy}
                onPress={() => void binding.openPage()}
              />
            ) : null}
          </>
        )}
        <CRButton kind="ghost" size="md" title={t('common.close')} disabled={busy} onPress={onClose} />
      </View>
    </AdaptiveModal>
  );
}

/**
 * The banner gives up its own vertical margin because the content's gap of 12 already spaces it.
 */
const styles = StyleSheet.create({
  content: { gap: 12 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14, borderRadius: radius.md },
  texts: { flex: 1 },
  banner: { marginVertical: 0 },
});
