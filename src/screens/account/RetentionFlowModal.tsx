/*
 * Shows the confirmation before the automatic renewal is switched off, in two forms. With an offer
 * it names the amount, the days and the dates, and its first button accepts; without one the first
 * button simply keeps the renewal. The component holds no state: the choice of reason and each
 * press go out through callbacks and come back as props.
 */
import { StyleSheet, View } from 'react-native';
import type { RenewalRetentionOffer } from '@/core/records';
import { formatDate, formatDeadline } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { InlineBanner } from '@/ui/InlineBanner';
import { useRedesignTokens } from '@/ui/redesign';
import { radius } from '@/ui/tokens';
import { chargeText } from './profileTexts';
import { RETENTION_REASONS, type RetentionReason } from './renewal';

interface RetentionFlowModalProps {
  visible: boolean;
  /**
   * Null gives the plain confirmation. A value changes the title, adds the paragraph with the
   * terms and turns the first button into accepting.
   */
  offer: RenewalRetentionOffer | null;
  /**
   * Null while nothing is chosen. The disable button doesn't wait for a reason.
   */
  reason: RetentionReason | null;
  /**
   * Blocks dismissal, the first button and the reasons while a request runs, so the form can't
   * change under it.
   */
  saving: boolean;
  /**
   * Already translated, and shown above the buttons in the footer, apart from the scrolling
   * content.
   */
  error: string | null;
  onClose: () => void;
  onReasonSelect: (reason: RetentionReason) => void;
  onKeep: () => void;
  onDisable: () => void;
  onAccept: () => void;
}

/** Asks before the automatic renewal ends, with at most one offer to keep it. */
export function RetentionFlowModal(props: RetentionFlowModalProps) {
  const { visible, offer, reason, saving, error } = props;
  const { t } = useTranslation();
  // Serves as both the visible heading and the modal's accessibility label, so the two can't
  // differ.
  const title = t(offer ? 'profile.renewalSingleOfferTitle' : 'profile.retentionConfirmTitle');
  // The flag for saving doesn't tell which button started it, so with an offer both buttons show
  // loading, while the keep button is merely disabled. The reasons appear in the order in which
  // RETENTION_REASONS lists them. The cast there is needed because Object.keys returns plain
  // strings.
  return (
    <AdaptiveModal
      visible={visible}
      onClose={props.onClose}
      dismissible={!saving}
      maxWidth={520}
      accessibilityLabel={title}
      scrollable
      footer={
        <View style={styles.buttons}>
          {error ? <InlineBanner type="error" message={error} style={styles.banner} /> : null}
          <CRButton
            kind="soft"
            size="md"
            title={t(offer ? 'profile.renewalAcceptSingleOffer' : 'profile.retentionKeep')}
            loading={offer !== null && saving}
            disabled={saving}
            onPress={offer ? props.onAccept : props.onKeep}
          />
          <CRButton
            kind="soft"
            size="md"
            title={t('profile.retentionDisable')}
            loading={saving}
            onPress={props.onDisable}
          />
        </View>
      }
    >
      <View style={styles.content}>
        <CRTitle size="sm" heading>
          {title}
        </CRTitle>
        {offer ? (
          <CRText tone="primary">
            {t('profile.renewalSingleOfferBody', {
              amount: chargeText(offer.amount_minor),
              days: offer.period_days,
              date: formatDate(offer.next_charge_at),
              until: formatDeadline(offer.expires_at),
            })}
          </CRText>
        ) : null}
        <CRText>{t('profile.renewalCancelExplanation')}</CRText>
        <CRText>{t('profile.renewalReasonOptional')}</CRText>
        <View role="radiogroup" aria-label={t('profile.retentionReasonTitle')} style={styles.reasons}>
          {(Object.keys(RETENTION_REASONS) as RetentionReason[]).map((code) => (
            <Reason
              key={code}
              text={t(RETENTION_REASONS[code])}
              isChosen={code === reason}
              disabled={saving}
              onPress={() => props.onReasonSelect(code)}
            />
          ))}
        </View>
      </View>
    </AdaptiveModal>
  );
}

/**
 * One option of the radio group; the parent decides which is chosen by comparing codes.
 */
interface ReasonProps {
  text: string;
  isChosen: boolean;
  disabled: boolean;
  onPress: () => void;
}

/**
 * The state is told twice: by colour for the eye and by the aria props for a screen reader. A
 * press doesn't mark the option here; it shows as chosen once the parent passes isChosen.
 */
function Reason({ text, isChosen, disabled, onPress }: ReasonProps) {
  const { accent, accentWash, lineStrong } = useRedesignTokens();
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.reason,
        { borderColor: isChosen ? accent : lineStrong, opacity: pressed ? 0.8 : 1 },
        isChosen && { backgroundColor: accentWash },
      ]}
    >
      <CRText tone={isChosen ? 'accent' : 'primary'}>{text}</CRText>
    </Pressable>
  );
}

/**
 * Reasons wrap onto further lines on a narrow screen, and minHeight lets an option grow with
 * longer text. The banner drops its margin because the footer's gap of 12 spaces it.
 */
const styles = StyleSheet.create({
  content: { gap: 12 },
  buttons: { gap: 12, marginTop: 16 },
  reasons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  reason: {
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: radius.md,
  },
  banner: { marginVertical: 0 },
});
