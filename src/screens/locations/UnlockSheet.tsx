/*
 * Shows a sheet about a locked location or the automatic choice, with the yearly price if there is
 * one. The caller opens and closes it through locked. Going on to the plans takes two steps: the
 * button sets a mark and asks the caller to close, and the navigation follows once the sheet
 * reports that it has closed.
 */
import { StackActions, useNavigation } from '@react-navigation/native';
import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { orderPrice } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { analyticsService } from '@/telemetry/analyticsService';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { useRedesignTokens } from '@/ui/redesign';
import { Fonts, radius } from '@/ui/tokens';

interface UnlockSheetProps {
  /** What the user wanted to choose; null keeps the sheet closed. */
  locked: { title: string; isAutomatic: boolean } | null;
  /**
   * In roubles; undefined leaves out the whole price row, while 0 would still be shown.
   */
  annualPriceRub?: number;
  onClose: () => void;
}

/** Tells what opens a locked location. */
export function UnlockSheet({ locked, annualPriceRub, onClose }: UnlockSheetProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { sunken } = useRedesignTokens();
  // A ref, because the mark only has to last from the press to the end of closing and nothing
  // drawn depends on it.
  const opensPlans = useRef(false);

  // The mark must be set before onClose, since onClosed reads it to tell this way of closing from
  // a plain dismissal.
  const choosePlan = () => {
    analyticsService.trackNow('locked_location_offer_tapped', { location: locked?.title });
    opensPlans.current = true;
    onClose();
  };
  // The plans replace this screen, so that the way back from them leads to where the user came from.
  const onClosed = () => {
    // Closing the sheet without choosing a plan ends here and leaves the user on the list.
    if (!opensPlans.current) return;
    // Cleared before navigating, so one press can't replace the screen twice.
    opensPlans.current = false;
    navigation.dispatch(
      StackActions.replace('Plans', { context: 'locked_location', source: 'location_sheet' }),
    );
  };
  return (
    <AdaptiveModal
      variant="sheet"
      scrollable
      visible={locked !== null}
      onClose={onClose}
      onClosed={onClosed}
      accessibilityLabel={t('growth.premiumLocation')}
    >
      <IconDisc name={locked?.isAutomatic ? 'zap' : 'globe'} />
      <CRTitle size="sm" heading style={styles.text}>
        {locked?.title}
      </CRTitle>
      <CRText style={styles.text}>
        {t(locked?.isAutomatic ? 'locations.unlockAutomatic' : 'locations.unlockLocation')}
      </CRText>
      {annualPriceRub !== undefined ? (
        <View style={[styles.price, { backgroundColor: sunken }]}>
          <CRText tone="primary">{t('plans.periodYear')}</CRText>
          <CRText tone="primary" style={styles.amount}>
            {`${orderPrice(annualPriceRub)} ₽`}
          </CRText>
        </View>
      ) : null}
      <CRButton title={t('common.choosePlan')} onPress={choosePlan} style={styles.action} />
    </AdaptiveModal>
  );
}

/**
 * The price row may wrap, which moves the amount below the period when both don't fit on one line.
 */
const styles = StyleSheet.create({
  text: { textAlign: 'center', marginBottom: 8 },
  price: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    gap: 8,
    marginTop: 8,
    padding: 14,
    borderRadius: radius.md,
  },
  amount: { fontWeight: '700', fontFamily: Fonts.bodySemibold },
  action: { marginTop: 14 },
});
