/*
 * Runs statusNotes over a table of service states and compares the notes with expected strings.
 * Each row gives only what differs from CALM, a state in which there is nothing to tell. The rows
 * cover the choice between incident and banner, the wording of the update hint, and inputs that
 * must yield no note or a fallback kind.
 */
import type { RemoteAppConfig, ServiceIncident } from '@/api/endpoints/telemetry';
import type { Translate } from '@/i18n/useTranslation';
import { statusNotes, type ServiceStatus } from './statusNotes';

/**
 * Gives the key back without its prefix, so the rows expect key names such as updateLocal and
 * don't depend on any translation.
 */
const t: Translate = (key) => key.replace('appConfig.', '');
const CALM: ServiceStatus = {
  config: {},
  incident: undefined,
  isOutdated: false,
  updateUrl: null,
  hasOpenFailed: false,
};
const URL = 'https://corvath.example/android/Corvath-VPN-Android-1.3.apk';
const outdated = { isOutdated: true, updateUrl: URL };
/**
 * The cast lets a row use a severity that isn't known, such as 'toString', a name that every plain
 * object inherits.
 */
const incident = (severity: string, summary = 'Slow') => ({ severity, summary }) as ServiceIncident;
const banner = (type?: string): RemoteAppConfig => ({ banner: { active: true, message: 'Works', type } });

test.each<[string, Partial<ServiceStatus>, string[]]>([
  ['nothing to say', {}, []],
  ['an incident', { incident: incident('degraded') }, ['warning Slow incident']],
  ['a kind that is not known', { incident: incident('toString') }, ['info Slow incident']],
  ['a message to all', { config: banner('error') }, ['error Works null']],
  [
    'a message while incidents take its place',
    { config: { ...banner(), feature_flags: { mobile_incidents_v1: true } } },
    [],
  ],
  ['a message that is no text', { config: { banner: { active: true, message: {} as never } } }, []],
  ['a newer version', outdated, ['info updateAvailable · updateAction update']],
  ['one without a link', { isOutdated: true }, ['info updateLocal null']],
  [
    'a link that did not open',
    { ...outdated, hasOpenFailed: true },
    ['info updateOpenFailed · updateAction update'],
  ],
  [
    'an incident and a newer version',
    { ...outdated, incident: incident('major') },
    ['error Slow incident', 'info updateAvailable · updateAction update'],
  ],
  ['an incident without words', { ...outdated, incident: incident('major', '') }, []],
])('%s', (_, status, notes) => {
  const shown = statusNotes({ ...CALM, ...status }, t);
  // Joins each note into one string, in order, so a null target reads as the word null; the number
  // of lines isn't compared.
  expect(shown.map(({ kind, text, leadsTo }) => `${kind} ${text} ${leadsTo}`)).toEqual(notes);
});
