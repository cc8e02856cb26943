/*
 * Decides from the remote configuration whether this version may still be used, and if not, covers
 * the interface with a way to update. The outer component keeps asking the updater for a package
 * while the inner one is shown, which reads the updater's state and picks one of three bodies: the
 * package, a note that the search is running, or a link. While it is mounted, a shared flag tells
 * the rest of the interface that its pages are covered.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { RemoteAppConfig } from '@/api/endpoints/telemetry';
import { BUILD_ENV } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useTranslation } from '@/i18n/useTranslation';
import { useCountedWindow } from '@/platform/modal/openWindows';
import { useAppConfigQuery } from '@/queries/appConfig';
import { RecoveryActions } from '@/screens/shared/RecoveryActions';
import { stringFrom } from '@/tools/jsonRecord';
import { CRButton } from '@/ui/CRButton';
import { CRScreen } from '@/ui/CRScreen';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { LiveRegion } from '@/ui/LiveRegion';
import { apkUpdater, useApkUpdate } from '@/updates/apkUpdater';
import { safeUpdateUrl } from '@/updates/updateLinks';
import { isVersionBelow } from '@/updates/versions';
import { ApkUpdateBody } from './ApkUpdateBody';
import { arePagesCovered } from './coveredPages';

/** Whether the service no longer works with this version. */
export function isUpdateForced(config: RemoteAppConfig | null | undefined): boolean {
  // Both conditions must hold: with the flag set, a version at or above the minimum still passes.
  // A configuration that is null or hasn't arrived gives false, so the gate never appears for want
  // of an answer.
  return (
    Boolean(config?.force_update) && isVersionBelow(BUILD_ENV.APP_VERSION, config?.min_supported_version)
  );
}

/** Covers the whole interface of a version that the service has retired. */
export function ForceUpdateGate() {
  const { data: config, dataUpdatedAt } = useAppConfigQuery();
  const isForced = isUpdateForced(config);
  // Searches as soon as the version turns out to be retired, whether or not a package is already
  // known.
  useEffect(() => {
    if (isForced) void apkUpdater.check({ force: true });
  }, [isForced]);
  // A package is the only way past the gate, so a search that found none is repeated.
  useEffect(() => {
    // The time of the last answer is a dependency so that each fresh configuration triggers
    // another search. Without it, the effect would run only when the verdict itself changes.
    if (isForced && !apkUpdater.getState().release) void apkUpdater.check({ force: true });
  }, [isForced, dataUpdatedAt]);
  return config && isForced ? <Gate config={config} /> : null;
}

function Gate({ config }: { config: RemoteAppConfig }) {
  const { t } = useTranslation();
  const update = useApkUpdate();
  // Counts as an open window, over which surveys and messages don't appear.
  useCountedWindow();
  // A layout effect sets the flag before the gate is painted, and its cleanup frees the pages as
  // soon as the gate goes.
  useLayoutEffect(() => {
    arePagesCovered.set(true);
    return () => arePagesCovered.set(false);
  }, []);
  // For the store channel this is false even where the updater is supported, so the link is shown
  // although a package may have been found.
  const updatesItself = apkUpdater.isSupported && config.distribution_channel !== 'store';
  return (
    <View aria-modal style={styles.gate}>
      <CRScreen bottomInset={24} contentStyle={styles.column}>
        <View style={styles.texts}>
          <CRTitle heading style={styles.centred}>
            {t('forceUpdate.title')}
          </CRTitle>
          <CRText style={styles.centred}>
            {stringFrom(config.update_message) ?? t('forceUpdate.defaultMessage')}
          </CRText>
        </View>
        {updatesItself && update.release ? (
          <ApkUpdateBody update={update} />
        ) : updatesItself && update.status === 'checking' ? (
          <CRText style={styles.centred}>{t('appUpdate.settingsChecking')}</CRText>
        ) : (
          <UpdateLink url={safeUpdateUrl(config.update_url, 'android')} />
        )}
        <RecoveryActions allowDisconnect />
      </CRScreen>
    </View>
  );
}

/**
 * Without a link there is no button, just the alert. With one, the alert appears only after
 * opening it has failed, and the button stays for another try.
 */
function UpdateLink({ url }: { url: string | null }) {
  const { t } = useTranslation();
  const [hasFailed, setFailed] = useState(false);
  const open = (link: string) => {
    // Takes the alert of an earlier try away, so that it stands only for the latest one.
    setFailed(false);
    openExternal(link).catch(() => setFailed(true));
  };
  return (
    <View style={styles.link}>
      {url ? <CRButton title={t('forceUpdate.updateButton')} onPress={() => open(url)} /> : null}
      {!url || hasFailed ? (
        <LiveRegion role="alert">
          <CRText tone="danger" style={styles.centred}>
            {t('recovery.updateUnavailable')}
          </CRText>
        </LiveRegion>
      ) : null}
    </View>
  );
}

/**
 * The gate's 2000 puts it above the offline note, which lies at 999 among the same overlays.
 */
const styles = StyleSheet.create({
  gate: { ...StyleSheet.absoluteFill, zIndex: 2000 },
  column: { flexGrow: 1, justifyContent: 'center', paddingTop: 24, gap: 24 },
  texts: { gap: 10 },
  centred: { textAlign: 'center' },
  link: { gap: 12 },
});
