/*
 * Collects what the status notes depend on and draws each resulting note as a pill over the
 * screens. The config, the network state, the current route and the incidents go into statusNotes,
 * which decides on the texts. A note that leads somewhere becomes a button, any other an alert
 * that cannot be pressed. A failed attempt to open the update link is kept in state and goes back
 * into the notes.
 */
import { useState } from 'react';
import { BUILD_ENV } from '@/core/config';
import { openExternal } from '@/core/openExternal';
import { useNetworkStatus } from '@/core/reachability';
import { useTranslation } from '@/i18n/useTranslation';
import { navigateMainTab } from '@/navigation/navigate';
import { Pressable } from '@/platform/pressable';
import { useAppConfigQuery } from '@/queries/appConfig';
import { useServiceIncidentsQuery } from '@/queries/serviceIncidents';
import { useAuth } from '@/session/useAuth';
import { useStillValue } from '@/ui/useStillValue';
import { apkUpdater } from '@/updates/apkUpdater';
import { safeUpdateUrl } from '@/updates/updateLinks';
import { isVersionBelow } from '@/updates/versions';
import { isUpdateForced } from './ForceUpdateGate';
import { PILL_COLORS, PillArea, pillStyle, PillText } from './PillArea';
import { statusNotes, type StatusNote } from './statusNotes';
import { useCurrentRoute } from './useCurrentRoute';

/** Over every screen: an incident of the service, its message to all, or the hint at a newer version. */
export function AppStatusBanner() {
  const { t } = useTranslation();
  const isOnline = useNetworkStatus();
  const route = useCurrentRoute();
  const { data: latestConfig } = useAppConfigQuery();
  const config = useStillValue(isOnline ? latestConfig : undefined);
  // Without a signed-in user, a config and its flag, the incident query is told not to ask.
  const asksForIncidents = useAuth().isAuthenticated && Boolean(config?.feature_flags?.mobile_incidents_v1);
  const { data: incidents } = useServiceIncidentsQuery({}, asksForIncidents);
  const [hasOpenFailed, setOpenFailed] = useState(false);
  // Asks the latest config and not the held one, so the banner gives way to a forced update even
  // while offline. The return has to stay below the hooks, whose number must not vary between
  // renders.
  if (!config || (latestConfig && isUpdateForced(latestConfig))) return null;

  // An app that installs its own updates gets the offer from ApkUpdatePrompt, so the hint is left
  // out here. A channel missing from the config counts as not being the store.
  const updatesItself = apkUpdater.isSupported && config.distribution_channel !== 'store';
  const updateUrl = safeUpdateUrl(config.update_url, 'android');
  // The home tab shows the incident as a card.
  const isIncidentShown = asksForIncidents && route !== undefined && route !== 'Home';
  const notes = statusNotes(
    {
      config,
      incident: isIncidentShown ? incidents?.[0] : undefined,
      isOutdated: !updatesItself && isVersionBelow(BUILD_ENV.APP_VERSION, config.latest_version),
      updateUrl,
      hasOpenFailed,
    },
    t,
  );
  if (notes.length === 0) return null;

  // An incident leads to the home tab, where its card is; any other target is the update link. The
  // failure mark is cleared before each attempt, so an old error does not outlast a new try.
  // Without a link nothing is opened.
  const follow = ({ leadsTo }: StatusNote) => {
    if (leadsTo === 'incident') return navigateMainTab('Home');
    setOpenFailed(false);
    if (updateUrl) openExternal(updateUrl).catch(() => setOpenFailed(true));
  };
  // The key is the target or, without one, the kind, so no two notes may share it.
  return (
    <PillArea level={998}>
      {notes.map((note) => (
        <Pressable
          key={note.leadsTo ?? note.kind}
          role={note.leadsTo ? 'button' : 'alert'}
          disabled={!note.leadsTo}
          onPress={() => follow(note)}
          style={({ pressed }) => [
            pillStyle,
            { backgroundColor: PILL_COLORS[note.kind] },
            pressed && note.leadsTo === 'incident' && { opacity: 0.82 },
          ]}
        >
          <PillText text={note.text} lines={note.lines} />
        </Pressable>
      ))}
    </PillArea>
  );
}
