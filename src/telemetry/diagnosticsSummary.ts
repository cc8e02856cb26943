import { getLocationTitle } from '@/servers/countries';
import { getDeviceName } from '@/core/identity';
import { APP_STORAGE_KEYS, storage } from '@/core/storage';
import { automaticLocation, localNetworkAccess } from '@/core/storedChoices';
import { hydrateTelemetryConsent } from '@/core/telemetryConsent';
import { withTimeout } from '@/tools/withTimeout';
import { loadRoutingPrefs } from '@/routing/preferences';
import { vpnMachine } from '@/vpn/vpnMachine';
import type { ReportIdentity } from './diagnosticsReport';
import { buildConnectionDiagnosticReport, runConnectionDiagnostics } from './selfTest';

const SELF_TEST_MS = 15_000;

type Item = readonly [name: string, value: unknown];

/** The state of the application and its choices, one per line, and the connection self-test. */
export async function describeDevice(identity: ReportIdentity): Promise<string> {
  const [deviceModel, consent, selected, modes, routing, selfTest] = await Promise.all([
    getDeviceName().catch(() => 'android'),
    hydrateTelemetryConsent(),
    readSelectedServer(),
    readModes(),
    readRouting(),
    readSelfTest(),
  ]);
  const items: Item[] = [
    ['created_at', new Date().toISOString()],
    ['app_version', identity.app_version],
    ['platform', identity.platform],
    ['os_version', identity.os_version],
    ['device_model', deviceModel],
    ['device_id', identity.device_id],
    ['install_id', identity.install_id],
    ['analytics_consent', consent],
    ...readConnection(),
    ['selected_server', selected],
    ...modes,
    ...routing,
  ];
  return [...items.map(lineOf), '', selfTest].join('\n');
}

function lineOf([name, value]: Item): string {
  const isAbsent = value === undefined || value === null || value === '';
  return `${name}: ${isAbsent ? 'unknown' : String(value)}`;
}

function readConnection(): Item[] {
  try {
    const { state, context } = vpnMachine.getSnapshot();
    const { location } = context;
    return [
      ['vpn_state', state],
      ['vpn_error_code', context.error?.code],
      ['vpn_engine', context.engineId],
      ['vpn_attempts', context.attempts],
      ['connected_at', context.connectedAt?.toISOString()],
      [
        'active_server',
        location && `${getLocationTitle(location)} (id=${location.id}, ${location.country ?? ''})`,
      ],
    ];
  } catch {
    return [['vpn_state', 'unavailable']];
  }
}

async function readSelectedServer(): Promise<string> {
  const location = await storage.getSelectedLocation().catch(() => null);
  return location ? `${getLocationTitle(location)} (id=${location.id})` : 'not_selected';
}

async function readModes(): Promise<Item[]> {
  // As stored: the report tells the user's own choice from the default.
  const read = (key: string) => storage.getString(key).catch(() => null);
  const [isAutomatic, failover, networkSwitch, hasLocalNetwork] = await Promise.all([
    automaticLocation.readOrDefault(),
    read(APP_STORAGE_KEYS.autoFailoverEnabled),
    read(APP_STORAGE_KEYS.networkSwitchEnabled),
    localNetworkAccess.readOrDefault(),
  ]);
  return [
    ['mode_smart_location', isAutomatic],
    ['mode_auto_failover', failover ?? 'default'],
    ['mode_network_switch', networkSwitch ?? 'default'],
    ['mode_local_network_access', hasLocalNetwork],
  ];
}

async function readRouting(): Promise<Item[]> {
  try {
    const prefs = await loadRoutingPrefs();
    return [
      ['routing_default_mode', prefs.defaultMode],
      ['routing_use_subscription', prefs.useSubscriptionRouting],
      ['routing_bypass_categories', prefs.bypassCategoryIds?.length ?? 0],
      ['routing_force_vpn_categories', prefs.forceVpnCategoryIds?.length ?? 0],
      ['routing_custom_rules_count', prefs.customRules?.length ?? 0],
    ];
  } catch {
    return [];
  }
}

async function readSelfTest(): Promise<string> {
  try {
    const result = await withTimeout(runConnectionDiagnostics(), SELF_TEST_MS, () => null);
    return result ? buildConnectionDiagnosticReport(result) : 'connection diagnostics: timeout';
  } catch {
    return 'connection diagnostics: failed';
  }
}
