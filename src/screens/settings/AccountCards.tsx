/*
 * Draws the two pressable cards about the person using the app, one for access without payment and
 * one for the account. Both take their state from the upsell hook on each render and hand it to
 * the functions of accountTexts, which choose the wording, so the cards hold no state of their
 * own. The guest card draws nothing outside guest mode, while the account card is drawn in both
 * cases. Pressing a card navigates.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { useTranslation } from '@/i18n/useTranslation';
import { Pressable } from '@/platform/pressable';
import { useAuth } from '@/session/useAuth';
import { useUpsellState } from '@/session/upsell';
import { CRCard } from '@/ui/CRCard';
import { CRText } from '@/ui/CRText';
import { useRedesignTokens } from '@/ui/redesign';
import { addressLines } from '@/ui/lineBreaks';
import { SvgIcon } from '@/ui/SvgIcon';
import { useLargeText } from '@/ui/textScaling';
import { Fonts } from '@/ui/tokens';
import { accountLine, accountName, guestLine } from './accountTexts';

/** What is left of an access that nobody has paid for, with the way to the plans. */
export function GuestCard() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { warn } = useRedesignTokens();
  const upsell = useUpsellState();
  const large = useLargeText();
  // This return has to stay below the hooks: React needs the same hooks in the same order on each
  // render, and guest mode can change while the card is mounted.
  if (!upsell.isGuestMode) return null;

  // Built once and placed in one of two spots: under the texts when the text is large, where it
  // does not take width from them, otherwise at the end of the row.
  const call = (
    <CRText tone="accent" strong>
      {t('common.plansCta')}
    </CRText>
  );
  return (
    <Pressable
      role="button"
      onPress={() => navigation.navigate('Plans')}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <CRCard>
        <View style={styles.row}>
          <SvgIcon name="clock" size={22} color={warn} />
          <View style={styles.texts}>
            <CRText tone="primary" strong>
              {t(upsell.access.isFreeTier ? 'settings.freeAccess' : 'settings.guestMode')}
            </CRText>
            <CRText>{guestLine(upsell, t)}</CRText>
            {large ? call : null}
          </View>
          {large ? null : call}
        </View>
      </CRCard>
    </Pressable>
  );
}

/** Who is signed in; leads to the account tab. */
export function AccountCard() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { accentInk, accentWash, inkDim } = useRedesignTokens();
  const { user, userRole } = useAuth();
  const upsell = useUpsellState();
  // Either sign is enough for a guest: the upsell state or the role of the session.
  const name = accountName(user, upsell.isGuestMode || userRole === 'guest', t);
  // Spreading the name splits it by code points, so a first character made of a surrogate pair is
  // not cut in half. "Ann Lee" gives "A"; an empty name gives undefined and leaves the circle
  // empty.
  return (
    <Pressable
      role="button"
      onPress={() => navigation.navigate('Main', { screen: 'Profile' })}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <CRCard>
        <View style={styles.row}>
          <View aria-hidden style={[styles.avatar, { backgroundColor: accentWash }]}>
            <CRText style={[styles.letter, { color: accentInk }]}>{[...name][0]?.toUpperCase()}</CRText>
          </View>
          <View style={styles.texts}>
            <CRText tone="primary" strong numberOfLines={2} style={styles.name}>
              {name}
            </CRText>
            <CRText numberOfLines={3}>{addressLines(accountLine(user, upsell, t))}</CRText>
          </View>
          <SvgIcon name="chevron-right" size={18} color={inkDim} />
        </View>
      </CRCard>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pressed: { opacity: 0.72 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, gap: 2 },
  avatar: { width: 48, height: 48, borderRadius: 24, alignItems: 'center', justifyContent: 'center' },
  letter: { fontSize: 20, lineHeight: 26, fontWeight: '700', fontFamily: Fonts.displayBold },
  name: { fontSize: 16, lineHeight: 22 },
});
