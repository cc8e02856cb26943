/*
 * Shows a found release as a modal sheet and reports to analytics when that sheet appears. The
 * updater holds the state of the offer: the component passes it the distribution channel, draws
 * what it answers, and sends a closing back as a dismissal instead of keeping a flag of its own.
 */
import { useEffect } from 'react';
import { useAppConfigQuery } from '@/queries/appConfig';
import { analyticsService } from '@/telemetry/analyticsService';
import { useStore } from '@/tools/store';
import { AdaptiveModal } from '@/ui/AdaptiveModal';
import { apkUpdater, useApkUpdate } from '@/updates/apkUpdater';
import { followUpdates } from '@/updates/followUpdates';
import { ApkUpdateActions, ApkUpdateNews } from './ApkUpdateBody';
import { arePagesCovered } from './coveredPages';

/** Looks for newer versions where no store does, and offers them. */
export function ApkUpdatePrompt() {
  const update = useApkUpdate();
  const channel = useAppConfigQuery().data?.distribution_channel;
  // The channel is undefined until the config query has data, so the updater is told again once it
  // arrives or changes.
  useEffect(() => apkUpdater.setChannel(channel), [channel]);
  useEffect(followUpdates, []);

  const { release, dismissed, status, installedVersion } = update;
  const version = release?.version;
  // The gate of a retired version makes the same offer itself.
  const isGated = useStore(arePagesCovered);
  const isShown =
    release !== null && !dismissed && !isGated && !['up_to_date', 'idle', 'checking'].includes(status);
  // A release with another version counts as a new showing, even if the sheet stays open in
  // between.
  useEffect(() => {
    if (isShown) {
      analyticsService.trackNow('app_update_prompt_shown', { version, installed: installedVersion });
    }
  }, [isShown, version, installedVersion]);

  const dismiss = () => void apkUpdater.dismiss();
  return (
    <AdaptiveModal
      variant="sheet"
      visible={isShown}
      dismissible={status !== 'downloading' && status !== 'installing'}
      onClose={dismiss}
      accessibilityLabel={`Corvath ${version}`}
      scrollable
      footer={<ApkUpdateActions update={update} onLater={dismiss} />}
    >
      <ApkUpdateNews update={update} />
    </AdaptiveModal>
  );
}
