/*
 * Turns the remote configuration, the current incident and the state of the update into a list of
 * at most two notes. An incident takes the main place before the configuration's banner, and a
 * hint about a newer version comes after it. The result depends on the arguments alone, as nothing
 * is kept between calls.
 */
import type { RemoteAppConfig, ServiceIncident } from '@/api/endpoints/telemetry';
import type { Translate } from '@/i18n/useTranslation';
import { stringFrom } from '@/tools/jsonRecord';
import type { PILL_COLORS } from './PillArea';

export interface StatusNote {
  text: string;
  kind: keyof typeof PILL_COLORS;
  /** Where a press leads: to the incident's card on the home tab, or to the newer version. */
  leadsTo: 'incident' | 'update' | null;
  lines: number;
}

export interface ServiceStatus {
  config: RemoteAppConfig;
  incident: ServiceIncident | undefined;
  /** A newer version exists, and the application can't fetch it by itself. */
  isOutdated: boolean;
  updateUrl: string | null;
  hasOpenFailed: boolean;
}

/** What the user has to know about the service, the weightiest first. */
export function statusNotes(status: ServiceStatus, t: Translate): StatusNote[] {
  const { config, incident } = status;
  const hint = status.isOutdated ? updateHint(status, t) : null;
  // An incident displaces the banner even when its summary is empty. The feature flag silences the
  // banner too, with or without an incident, and then only the hint can be left.
  const main = incident
    ? incidentNote(incident)
    : !config.feature_flags?.mobile_incidents_v1 && config.banner?.active
      ? bannerNote(config.banner)
      : null;
  if (!main) return hint ? [hint] : [];
  // A main note without words takes the hint with it: an outdated version and an incident with the
  // summary '' give an empty list.
  if (!main.text) return [];
  return hint ? [main, hint] : [main];
}

function incidentNote({ summary, severity }: ServiceIncident): StatusNote {
  const kinds = { degraded: 'warning', major: 'error', resolved: 'resolved' } as const;
  return { text: summary, kind: kindOf(kinds, severity), leadsTo: 'incident', lines: 2 };
}

function bannerNote({ message, type }: NonNullable<RemoteAppConfig['banner']>): StatusNote {
  const kinds = { warning: 'warning', error: 'error' } as const;
  // A message that yields no string becomes '', which statusNotes answers with an empty list.
  return { text: stringFrom(message) ?? '', kind: kindOf(kinds, type), leadsTo: null, lines: 2 };
}

function kindOf(kinds: Partial<Record<string, StatusNote['kind']>>, name = ''): StatusNote['kind'] {
  // Only own keys count, so 'toString' doesn't find the inherited method. For an incident, 'major'
  // gives 'error', while an unlisted or absent name gives 'info'.
  return (Object.hasOwn(kinds, name) && kinds[name]) || 'info';
}

function updateHint({ updateUrl, hasOpenFailed }: ServiceStatus, t: Translate): StatusNote {
  // A failed opening outranks the link in the wording, but the link still adds the action and the
  // target, so the user can press again.
  const text = hasOpenFailed ? 'updateOpenFailed' : updateUrl ? 'updateAvailable' : 'updateLocal';
  const parts = [t(`appConfig.${text}`), ...(updateUrl ? [t('appConfig.updateAction')] : [])];
  return { text: parts.join(' · '), kind: 'info', leadsTo: updateUrl ? 'update' : null, lines: 3 };
}
