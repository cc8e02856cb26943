/*
 * Draws a digit pad for the remote control, with a row of marks that tells how many digits are in.
 * It keeps no state: each key works out the next string from the digits prop and hands it to
 * onChange, and the parent has to pass it back in for the marks to move.
 */
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { LeftToRight } from '@/platform/layoutDirection';
import { TvButton } from './TvButton';
import { TvText } from './TvText';

/**
 * Shared with the pairing page, which keeps its submit button unavailable until this many digits
 * are in.
 */
export const CODE_LENGTH = 6;

const ROWS = ['123', '456', '789'];

interface TvKeypadProps {
  /**
   * Expected to hold digits only, at most CODE_LENGTH of them.
   */
  digits: string;
  onChange: (digits: string) => void;
  unavailable: boolean;
}

/** Types a code with the remote control. */
export function TvKeypad({ digits, onChange, unavailable }: TvKeypadProps) {
  const { t } = useTranslation();
  // Adds the digit and cuts the result to length: '12' and 3 give '123', while '123456' and 7 stay
  // '123456'. onChange is called even when nothing changes. The key 1 takes the focus when the pad
  // appears.
  const digitKey = (digit: string) => (
    <TvButton
      key={digit}
      title={digit}
      preferred={digit === '1'}
      unavailable={unavailable}
      onPress={() => onChange((digits + digit).slice(0, CODE_LENGTH))}
      style={styles.key}
    />
  );
  // With nothing typed, reset and backspace ignore presses but can still be reached, so the focus
  // stays put when the last digit is deleted from under it.
  const hasNothing = unavailable || digits === '';
  return (
    <LeftToRight role="group" aria-label={t('invite.eyebrow')} style={styles.pad}>
      <View
        // A screen reader can stop here; the remote control can't, since there is nothing to press.
        screenReaderFocusable
        aria-live="polite"
        aria-label={t('tv.digitsEntered', { count: digits.length })}
        style={styles.row}
      >
        {Array.from({ length: CODE_LENGTH }, (_, place) => (
          <TvText key={place} kind="heading" style={styles.place}>
            {place < digits.length ? '●' : '–'}
          </TvText>
        ))}
      </View>
      {ROWS.map((row) => (
        <View key={row} style={styles.row}>
          {[...row].map(digitKey)}
        </View>
      ))}
      <View style={styles.row}>
        <TvButton
          title={t('common.reset')}
          unavailable={hasNothing}
          onPress={() => onChange('')}
          style={styles.key}
        />
        {digitKey('0')}
        <TvButton
          title="⌫"
          label={t('tv.backspace')}
          unavailable={hasNothing}
          onPress={() => onChange(digits.slice(0, -1))}
          style={styles.key}
        />
      </View>
    </LeftToRight>
  );
}

const styles = StyleSheet.create({
  pad: { gap: 10 },
  row: { flexDirection: 'row', gap: 10 },
  place: { flex: 1, textAlign: 'center' },
  key: { flex: 1, paddingHorizontal: 4 },
});
