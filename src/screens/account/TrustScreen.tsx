/*
 * Lays out a static page on privacy: a heading, a card of statements, links to two documents and
 * the way to account deletion. The statements come from a fixed list whose names form the text
 * keys, so a new one needs an entry and its two texts. The documents open outside the app through
 * openExternal, and account deletion is a screen within it.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { APP_CONFIG } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { CRCard } from '@/ui/CRCard';
import { CRGroup } from '@/ui/CRGroup';
import { CRRow } from '@/ui/CRRow';
import { CRRows } from '@/ui/CRRows';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { CRTopBar } from '@/ui/CRTopBar';
import { IconDisc } from '@/ui/IconDisc';
import { useRedesignTokens } from '@/ui/redesign';
import { SvgIcon } from '@/ui/SvgIcon';

/** The texts of each are "trust." with the short name and "Title" or "Body". */
const STATEMENTS = [
  { icon: 'devices', name: 'devices' },
  { icon: 'activity', name: 'diagnostics' },
  { icon: 'settings', name: 'analytics' },
] as const;

/** How the service protects the connection and handles data. */
export function TrustScreen() {
  const { t } = useTranslation();
  const navigation = useNavigation();
  // These come from the theme at render, so they are set inline beside the fixed styles.
  const { sunken, line, inkSoft } = useRedesignTokens();
  // A page that doesn't open leaves everything as it was.
  const open = (url: string) => () => void openExternal(url).catch(() => undefined);

  // open takes an address and returns the handler, so calling it in the rows below opens nothing
  // until the press. For the statements, the name "devices" gives the keys "trust.devicesTitle"
  // and "trust.devicesBody". The first one loses its top border because its style comes last in
  // the array and wins, which leaves lines between the statements but none at the card's top edge.
  return (
    <CRScreen>
      <CRTopBar title={t('trust.title')} onBack={() => navigation.goBack()} />
      <View style={styles.head}>
        <IconDisc name="shield-check" style={styles.disc} />
        <CRTitle size="sm" heading style={styles.centred}>
          {t('trust.overviewTitle')}
        </CRTitle>
        <CRText style={styles.centred}>{t('trust.overviewBody')}</CRText>
      </View>
      <CRCard padding={0}>
        {STATEMENTS.map(({ icon, name }, index) => (
          <View
            key={name}
            style={[styles.statement, { borderTopColor: line }, index === 0 && styles.firstStatement]}
          >
            <View style={[styles.tile, { backgroundColor: sunken }]}>
              <SvgIcon name={icon} size={18} color={inkSoft} />
            </View>
            <View style={styles.texts}>
              <CRText tone="primary" strong>
                {t(`trust.${name}Title`)}
              </CRText>
              <CRText>{t(`trust.${name}Body`)}</CRText>
            </View>
          </View>
        ))}
      </CRCard>
      <CRGroup title={t('trust.documents')}>
        <CRRows
          rows={[
            { icon: 'file-text', label: t('about.privacyPolicy'), onPress: open(APP_CONFIG.privacyUrl) },
            { icon: 'shield', label: t('about.terms'), onPress: open(APP_CONFIG.termsUrl) },
          ]}
        />
      </CRGroup>
      <CRCard padding={0}>
        <View style={styles.rows}>
          <CRRow
            icon="trash-2"
            label={t('accountDeletion.title')}
            onPress={() => navigation.navigate('AccountDeletion')}
            last
          />
        </View>
      </CRCard>
    </CRScreen>
  );
}

/**
 * The card has no padding, and a statement uses a margin of 18 where the rows use padding. The
 * border is drawn inside the margin, so the dividing line stops 18 short of the card's edges, in
 * line with the text.
 */
const styles = StyleSheet.create({
  head: { alignItems: 'center', gap: 6, paddingVertical: 8 },
  disc: { marginBottom: 6 },
  centred: { textAlign: 'center' },
  statement: {
    flexDirection: 'row',
    gap: 12,
    marginHorizontal: 18,
    paddingVertical: 14,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  firstStatement: { borderTopWidth: 0 },
  tile: { width: 36, height: 36, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
  rows: { paddingHorizontal: 18 },
});
