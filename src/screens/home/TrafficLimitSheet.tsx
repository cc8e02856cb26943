/*
 * Opens a sheet when the free traffic is used up and the period has not been announced yet. An
 * effect asks whether this is news and stores the period's text as the open state. The sheet is
 * visible only while that state is set and the screen has focus.
 */
import { useIsFocused, useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { isTrafficLimitNews } from './trafficMilestones';

interface TrafficLimitSheetProps {
  /** A free-tier account has used up its traffic. */
  isExhausted: boolean;
  /**
   * Identifies the traffic period here; it is not displayed.
   */
  resetText: string;
}

/** Opens by itself, once for each traffic period. */
export function TrafficLimitSheet({ isExhausted, resetText }: TrafficLimitSheetProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // Null means closed. Any other value is the period for which the sheet was opened.
  const [openFor, setOpenFor] = useState<string | null>(null);
  const close = () => setOpenFor(null);
  // The home tab lives on behind other screens. The sheet waits until the user is back on the tab.
  const isInFront = useIsFocused();

  useEffect(() => {
    if (!isExhausted) return;
    // The answer comes later, perhaps after the period has changed or the card is gone; this flag
    // makes such a late answer harmless.
    let isCurrent = true;
    void isTrafficLimitNews(resetText).then((isNews) => {
      if (isCurrent && isNews) setOpenFor(resetText);
    });
    // Runs when either input changes too, so new traffic closes a sheet that is still open for the
    // old period.
    return () => {
      isCurrent = false;
      setOpenFor(null);
    };
  }, [isExhausted, resetText]);

  const seeOptions = () => {
    // Closing comes first; otherwise the sheet would show again as soon as the user returned to
    // this tab.
    close();
    navigation.navigate('GrowthOffer', {
      offerId: 'addon_3gb',
      context: 'traffic_limit',
      source: 'traffic_interstitial',
    });
  };
  return (
    <AdaptiveModal
      visible={isInFront && openFor !== null}
      onClose={close}
      maxWidth={360}
      accessibilityLabel={t('home.trafficLimitTitle')}
    >
      <IconDisc danger name="lock" />
      <CRTitle size="sm" heading style={styles.text}>
        {t('home.trafficLimitTitle')}
      </CRTitle>
      <CRText style={styles.text}>{t('home.trafficLimitBody')}</CRText>
      <View style={styles.buttons}>
        <CRButton title={t('growth.seeOptions')} onPress={seeOptions} />
        <CRButton kind="ghost" title={t('common.close')} onPress={close} />
      </View>
    </AdaptiveModal>
  );
}

const styles = StyleSheet.create({
  text: { textAlign: 'center', marginBottom: 8 },
  buttons: { marginTop: 12, gap: 10 },
});
