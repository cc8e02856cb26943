/*
 * Draws an app update in its present state and offers the actions that fit it. The news part and
 * the actions part read the same update object and hold no state of their own: buttons call the
 * updater, and progress appears when the parent passes a newer object. Both draw nothing while
 * there is no release. They can be shown together or placed apart, where the caller may also let
 * the user put the update off.
 */
import { StyleSheet, View } from 'react-native';
import { formatNumber } from '@/i18n/formatting';
import { useTranslation } from '@/i18n/useTranslation';
import { analyticsService } from '@/telemetry/analyticsService';
import { CRButton } from '@/ui/CRButton';
import { CRText } from '@/ui/CRText';
import { CRTitle } from '@/ui/CRTitle';
import { IconDisc } from '@/ui/IconDisc';
import { LiveRegion } from '@/ui/LiveRegion';
import { useRedesignTokens } from '@/ui/redesign';
import { apkUpdater, isBadPackage, type ApkUpdateState } from '@/updates/apkUpdater';

interface ApkUpdateProps {
  update: ApkUpdateState;
}

interface ApkUpdateActionsProps extends ApkUpdateProps {
  /** Puts the update off; without it there is no such way. */
  onLater?: () => void;
}

/** The newer version on its way from the offer to the system's installer. */
export function ApkUpdateBody({ update }: ApkUpdateProps) {
  // No `onLater` is passed, so this form has no button for putting the update off.
  return (
    <View>
      <ApkUpdateNews update={update} />
      <ApkUpdateActions update={update} />
    </View>
  );
}

export function ApkUpdateNews({ update }: ApkUpdateProps) {
  const { t } = useTranslation();
  const { status, release, errorCode } = update;
  if (!release) return null;
  switch (status) {
    case 'needs_permission':
      return (
        <>
          <IconDisc warn name="shield" />
          <Texts title={t('appUpdate.permissionTitle')} body={t('appUpdate.permissionBody')} />
        </>
      );
    case 'downloading':
    // Both states share the bar, and the status itself completes the title's key: 'downloading'
    // reads `appUpdate.downloading`. A renamed status needs a renamed text.
    case 'installing':
      return (
        <>
          <IconDisc name="download" />
          <Texts title={t(`appUpdate.${status}`)} />
          <Progress update={update} />
        </>
      );
    case 'error':
      return (
        <>
          <IconDisc danger name="alert-circle" />
          <Texts
            danger
            title={t('appUpdate.title', { version: release.version })}
            body={t(isBadPackage(errorCode) ? 'appUpdate.errorInvalid' : 'appUpdate.error')}
          />
        </>
      );
    // Every status not named above is shown as the offer, with version and size.
    default:
      return (
        <>
          <IconDisc name="download" />
          <Texts
            title={t('appUpdate.title', { version: release.version })}
            body={t('appUpdate.body', { size: megabytes(release.size) })}
          />
        </>
      );
  }
}

export function ApkUpdateActions({ update, onLater }: ApkUpdateActionsProps) {
  const { t } = useTranslation();
  const { status, release } = update;
  // Once installing has begun there is nothing to press; the news part still shows the progress.
  if (!release || status === 'installing') return null;
  if (status === 'needs_permission') {
    return (
      <CRButton
        title={t('appUpdate.openSettings')}
        onPress={() => void apkUpdater.openPermissionSettings()}
      />
    );
  }
  if (status === 'downloading') {
    return <CRButton kind="ghost" title={t('appUpdate.cancel')} onPress={() => void apkUpdater.cancel()} />;
  }
  // A retry calls the same `start`; the flag changes only the button's label and the reported
  // event.
  const retry = status === 'error';
  const start = () => {
    analyticsService.trackNow('app_update_started', { version: release.version, retry });
    void apkUpdater.start();
  };
  return (
    <View style={styles.buttons}>
      <CRButton title={t(retry ? 'appUpdate.retry' : 'appUpdate.update')} onPress={start} />
      {onLater ? <CRButton kind="ghost" title={t('appUpdate.later')} onPress={onLater} /> : null}
    </View>
  );
}

/**
 * `danger` colours the body alone; the title keeps its usual look.
 */
function Texts({ title, body, danger }: { title: string; body?: string; danger?: boolean }) {
  return (
    <LiveRegion style={styles.texts}>
      <CRTitle size="sm" style={styles.centred}>
        {title}
      </CRTitle>
      {body ? (
        <CRText tone={danger ? 'danger' : 'secondary'} style={styles.centred}>
          {body}
        </CRText>
      ) : null}
    </LiveRegion>
  );
}

function Progress({ update: { received, total } }: { update: ApkUpdateState }) {
  const { t } = useTranslation();
  const { sunken, accent } = useRedesignTokens();
  // A total of 0 would divide by zero, so it counts as 0 percent, and more bytes than announced
  // stop at 100. With 30 of 40 MB received this is 75. At 0 the bar is still drawn 3 percent wide,
  // while the value given to accessibility stays 0.
  const percent = total > 0 ? Math.min(1, received / total) * 100 : 0;
  return (
    <View style={styles.progress}>
      <View
        accessible
        role="progressbar"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percent)}
        style={[styles.track, { backgroundColor: sunken }]}
      >
        <View style={[styles.fill, { backgroundColor: accent, width: `${Math.max(3, percent)}%` }]} />
      </View>
      <CRText style={styles.centred}>
        {t('appUpdate.progress', { received: megabytes(received), total: megabytes(total) })}
      </CRText>
    </View>
  );
}

const MEGABYTE = 1_048_576;

/**
 * Sizes below 10 MB keep one decimal, larger ones none: 5,767,168 bytes come to 5.5 and 52,428,800
 * bytes to 50. The digits are passed as both minimum and maximum, so a running count doesn't
 * change its length at whole numbers. A negative count is shown as zero.
 */
function megabytes(bytes: number): string {
  const digits = bytes < 10 * MEGABYTE ? 1 : 0;
  return formatNumber(Math.max(0, bytes / MEGABYTE), digits, digits);
}

const styles = StyleSheet.create({
  texts: { gap: 8, marginBottom: 20 },
  centred: { textAlign: 'center' },
  buttons: { gap: 10 },
  progress: { gap: 10, marginBottom: 20 },
  track: { height: 8, borderRadius: 4, overflow: 'hidden' },
  fill: { height: 8, borderRadius: 4 },
});
