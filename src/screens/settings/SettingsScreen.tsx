/*
 * Lays out the settings tab: account cards on top, then groups of rows for the connection, the
 * application and help, and at the end a log-out button and the version. The hooks called first
 * keep the state behind the rows and hand over finished rows, or values with the functions that
 * change them. The screen turns these into rows and places them. Its own state is the name of the
 * open sheet, which rows, chip and log-out button set and the overlay reads.
 */
import { useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { APP_CONFIG, APP_STORE_URL, getAppVersion, TELEGRAM_BOT_USERNAME } from '@/core/config';
import { APPLICATION_ID } from '@/core/constants';
import { openExternal } from '@/core/openExternal';
import { findLanguageOption, formatLanguageLabel } from '@/i18n/languages';
import type { TextKey, TextPart } from '@/i18n/textKey';
import { useTranslation } from '@/i18n/useTranslation';
import { openCorvathTelegramBot } from '@/messaging/telegramBot';
import { LogoutButton } from '@/screens/shared/LogoutButton';
import { AccountLogoutDialog } from '@/screens/shared/LogoutConfirmation';
import { StreakChip } from '@/screens/shared/streak/StreakChip';
import StreakSheet from '@/screens/shared/streak/StreakSheet';
import { useStreak } from '@/screens/shared/streak/useStreak';
import { useSendDiagnosticLogs } from '@/screens/shared/useSendDiagnosticLogs';
import { CRGroup } from '@/ui/CRGroup';
import { CRRows } from '@/ui/CRRows';
import { CRSwitch } from '@/ui/CRSwitch';
import { CRTabScreen } from '@/ui/CRTabScreen';
import { CRText } from '@/ui/CRText';
import { LanguageSheet } from '@/ui/LanguageSheet';
import { useEachLook } from '@/ui/useEachLook';
import { AccountCard, GuestCard } from './AccountCards';
import { AppearanceRow } from './AppearanceRow';
import { useAnalyticsChoice } from './useAnalyticsChoice';
import { useBatteryExemption } from './useBatteryExemption';
import { useConnectionSwitches } from './useConnectionSwitches';
import { useLiveActivityRow } from './useLiveActivityRow';
import { usePushRows } from './usePushRows';
import { useServerChoice } from './useServerChoice';
import { useSupportRow } from './useSupportRow';
import { useUpdateRow } from './useUpdateRow';

/**
 * One value names the open sheet, so two of them can't be open together; null means that none is.
 */
type Sheet = 'streak' | 'language' | 'logout';

export function SettingsScreen() {
  const { t, language } = useTranslation();
  const navigation = useNavigation();
  // The home tab reports the days; here they are only shown.
  const { streak, refresh: refreshStreak } = useStreak(false);
  // The chip in the corner and the streak sheet draw from the same streak object, so one refresh
  // brings both up to date.
  useEachLook(refreshStreak);
  const server = useServerChoice(t);
  const { localNetwork, autoFailover, networkSwitch } = useConnectionSwitches(t);
  const battery = useBatteryExemption();
  const analytics = useAnalyticsChoice();
  // This is a list of two rows, so it is spread into its group below. The live activity hook gives
  // a single row or false, and false in a list of rows stands for no row.
  const push = usePushRows(t);
  const liveActivity = useLiveActivityRow(t);
  const support = useSupportRow(t);
  const updateRow = useUpdateRow(t);
  // While a report is being sent, its row has no onPress and shows another text beneath the label,
  // so a second press can't start a second report.
  const logs = useSendDiagnosticLogs('settings');
  const [sheet, setSheet] = useState<Sheet | null>(null);
  // Serves all three sheets, since clearing the one value closes whichever is open.
  const close = () => setSheet(null);

  // Builds all of a switch row but its icon from one text key. For 'settings.analytics' the label
  // is that text and the line beneath it is 'settings.analyticsSub', so a new switch needs both
  // texts. The second argument is the on and choose pair that the choice hooks return, which lets
  // one helper serve the connection switches and analytics alike. The label is also given to the
  // switch for screen readers.
  const switchFor = (
    label: TextKey & TextPart<'', 'Sub'>,
    { on, choose }: { on: boolean; choose: (on: boolean) => void },
  ) => ({
    label: t(label),
    sub: t(`${label}Sub`),
    right: <CRSwitch value={on} onValueChange={choose} accessibilityLabel={t(label)} />,
  });

  // The chip appears from a streak of one day; at 0 the corner stays empty. The streak sheet stays
  // mounted and is told whether to show, while the language sheet and the log-out dialog are
  // mounted on opening and removed on closing, so state held inside those two starts afresh each
  // time.
  return (
    <CRTabScreen
      eyebrow={t('nav.more')}
      title={t('settings.title')}
      right={
        streak.current > 0 ? (
          <StreakChip days={streak.current} state={streak.state} onPress={() => setSheet('streak')} />
        ) : null
      }
      overlay={
        <>
          <StreakSheet visible={sheet === 'streak'} streak={streak} onClose={close} />
          {sheet === 'language' ? <LanguageSheet visible onClose={close} /> : null}
          {sheet === 'logout' ? (
            <AccountLogoutDialog
              onClose={close}
              onSaveAccount={() => navigation.navigate('AccountAccess', { intent: 'save' })}
            />
          ) : null}
        </>
      }
    >
      <GuestCard />
      <AccountCard />
      <CRGroup title={t('settings.groupConnection')}>
        <CRRows
          rows={[
            {
              icon: 'globe',
              label: t('settings.server'),
              value: server.text,
              // Hands over the id of the chosen server, not of the one named in the row. While
              // connected the row may name the server in use, so the two can differ. The id is
              // undefined when nothing is chosen.
              onPress: () => navigation.navigate('Locations', { selectedLocationId: server.chosenId }),
            },
            {
              icon: 'route',
              label: t('settings.routing'),
              sub: t('settings.routingSub'),
              onPress: () => navigation.navigate('Routing'),
            },
            {
              icon: 'split',
              label: t('settings.splitTunnel'),
              sub: t('settings.splitTunnelSub'),
              onPress: () => navigation.navigate('SplitTunnel'),
            },
            !battery.isExempt && {
              icon: 'battery-charging',
              label: t('settings.batteryOptimization'),
              sub: t('settings.batteryOptimizationSub'),
              // The row exists only while isExempt is false. The hook starts with true, so the row
              // doesn't flash up before the system has answered. The ask function catches its own
              // errors, which is why its promise can be dropped here.
              onPress: () => void battery.ask(),
            },
            { icon: 'house-wifi', ...switchFor('settings.localNetworkAccess', localNetwork) },
            { icon: 'refresh-cw', ...switchFor('settings.autoFailover', autoFailover) },
            { icon: 'arrow-left-right', ...switchFor('settings.networkSwitch', networkSwitch) },
          ]}
        />
      </CRGroup>
      <CRGroup title={t('settings.groupApp')}>
        <AppearanceRow />
        <CRRows
          rows={[
            {
              icon: 'language',
              label: t('settings.language'),
              value: formatLanguageLabel(findLanguageOption(language)),
              // No result has to come back from the sheet: the value above is worked out at each
              // render from the language that useTranslation reports.
              onPress: () => setSheet('language'),
            },
            ...push,
            liveActivity,
            { icon: 'chart-no-axes-combined', ...switchFor('settings.analytics', analytics) },
          ]}
        />
      </CRGroup>
      <CRGroup title={t('settings.groupHelp')}>
        <CRRows
          rows={[
            {
              icon: 'wrench',
              label: t('settings.fixConnection'),
              sub: t('settings.fixConnectionSub'),
              onPress: () => navigation.navigate('ConnectionDiagnostics'),
            },
            {
              icon: 'send',
              label: t('diagnosticsReport.button'),
              sub: t(logs.sending ? 'diagnosticsReport.sending' : 'diagnosticsReport.buttonSub'),
              onPress: logs.sending ? undefined : () => void logs.send(),
            },
            support,
            {
              icon: 'telegram',
              label: t('settings.corvathBot'),
              sub: `@${TELEGRAM_BOT_USERNAME}`,
              onPress: () => void openCorvathTelegramBot('support'),
            },
            updateRow,
            { icon: 'info', label: t('settings.aboutApp'), onPress: () => navigation.navigate('About') },
            {
              icon: 'shield-check',
              label: t('settings.securityPrivacy'),
              sub: t('settings.securityPrivacySub'),
              onPress: () => navigation.navigate('Trust'),
            },
            {
              icon: 'scroll-text',
              label: t('settings.privacyPolicy'),
              onPress: () => void openFirst(APP_CONFIG.privacyUrl),
            },
            {
              icon: 'star',
              label: t('settings.rateApp'),
              // The order matters: the market address is tried first, and APP_STORE_URL only if
              // opening that one fails.
              onPress: () => void openFirst(`market://details?id=${APPLICATION_ID}`, APP_STORE_URL),
            },
          ]}
        />
      </CRGroup>
      <LogoutButton onPress={() => setSheet('logout')} />
      <CRText tone="tertiary" style={styles.version}>
        {t('settings.versionFooter', { version: getAppVersion() })}
      </CRText>
    </CRTabScreen>
  );
}

/** The first address that something opens. */
async function openFirst(...addresses: string[]): Promise<void> {
  // Goes through the addresses strictly in turn. Each attempt has to settle before the next
  // starts, otherwise several could open at once.
  for (const address of addresses) {
    // Turns a rejection into false, so a failed address leads on to the next one and callers can
    // drop the promise. The value that openExternal resolves with is not looked at; any fulfilment
    // counts as opened.
    const isOpened = await openExternal(address).then(
      () => true,
      () => false,
    );
    // With two addresses and a failure on the first, the second pass returns here. If none opens,
    // or none was given, the function still resolves normally.
    if (isOpened) return;
  }
}

const styles = StyleSheet.create({
  version: { textAlign: 'center', fontSize: 12, lineHeight: 17 },
});
