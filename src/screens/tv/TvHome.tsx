/*
 * Draws the main panel of the TV: the protection state with its switch on one side, the location
 * and account on the other. What is shown is derived from the session controls on each drawing,
 * and nothing is stored here. The switch calls the session's toggle, while the other two buttons
 * only ask the parent to open a panel.
 */
import { StyleSheet, View } from 'react-native';
import type { Location } from '@/core/records';
import { useTranslation } from '@/i18n/useTranslation';
import { findListed } from '@/servers/pickLocation';
import { SvgIcon } from '@/ui/SvgIcon';
import { useTheme } from '@/ui/tokens';
import { TvButton } from './TvButton';
import { TvPanel } from './TvPanel';
import type { TvPanelName } from './TvSession';
import { TvText } from './TvText';
import { tvLocationText } from './useTvLocations';
import type { TvSessionControls } from './useTvSession';

interface TvHomeProps {
  session: TvSessionControls;
  /** Tells the names apart where a country has several locations; null until it has been read. */
  locations: Location[] | null;
  /**
   * Only names the panel wanted; the parent decides what is drawn in place of this one.
   */
  open: (panel: TvPanelName) => void;
}

/** Whether the TV is protected, and the switch for it. */
export function TvHome({ session, locations, open }: TvHomeProps) {
  const { t } = useTranslation();
  const { theme } = useTheme();
  const { busy, errorKey, texts, isConnected, isChanging } = session;
  // A connection that is still changing does not count as protected. With isConnected and
  // isChanging both true, the plain shield and the neutral colours are shown.
  const isProtected = isConnected && !isChanging;
  // An error of the last action comes before the regular status text. Either one is drawn in the
  // error tone, and with neither the text element stays in place but empty, so a later message
  // changes an existing live region.
  const status = errorKey ?? texts.status;
  // Prefers the entry from the loaded list, which carries what is needed to tell similar names
  // apart. Until the list is there, or when the place is not in it, the session's own record is
  // shown; if that is missing too, the text says the choice is automatic.
  const location = findListed(session.location, locations ?? []) ?? session.location;
  return (
    <View style={styles.sides}>
      <TvPanel style={[styles.protection, isProtected && { backgroundColor: theme.successSubtle }]}>
        <View style={[styles.shield, { backgroundColor: isProtected ? theme.success : theme.surfaceHi }]}>
          <SvgIcon
            name={isProtected ? 'shield-check' : 'shield'}
            size={44}
            color={isProtected ? theme.textInverse : theme.textSecondary}
          />
        </View>
        <TvText kind="title" live tone={isProtected ? 'success' : 'primary'}>
          {t(texts.title)}
        </TvText>
        <TvText live tone={errorKey || texts.status ? 'error' : 'secondary'} style={styles.status}>
          {status ? t(status) : ''}
        </TvText>
        <TvButton
          preferred
          primary
          title={t(busy ? 'common.wait' : texts.action)}
          unavailable={busy || !texts.canAct}
          onPress={session.toggle}
          style={styles.toggle}
        />
      </TvPanel>
      <TvPanel style={styles.aside}>
        <TvText kind="label" tone="secondary">
          {t('home.location')}
        </TvText>
        <TvText>{location ? tvLocationText(location) : t('common.automatically')}</TvText>
        <TvButton
          title={t('home.chooseServer')}
          unavailable={busy || isChanging}
          onPress={() => open('locations')}
        />
        <View style={[styles.divider, { backgroundColor: theme.borderStrong }]} />
        <TvText kind="label" tone="secondary">
          {t('common.account')}
        </TvText>
        <TvText>{t(texts.account)}</TvText>
        <TvButton title={t('common.account')} unavailable={busy} onPress={() => open('account')} />
      </TvPanel>
    </View>
  );
}

/**
 * Only the protection panel stretches; the side panel keeps its 300 units, so a long status text
 * cannot squeeze its buttons.
 */
const styles = StyleSheet.create({
  sides: { flexDirection: 'row', gap: 20 },
  protection: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  shield: { width: 88, height: 88, borderRadius: 44, alignItems: 'center', justifyContent: 'center' },
  status: { textAlign: 'center' },
  toggle: { minWidth: 300 },
  aside: { width: 300 },
  divider: { height: 1, marginVertical: 6 },
});
