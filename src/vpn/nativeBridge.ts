import { XRAY_ENGINE } from '@/servers/protocols';
import { withTimeout } from '@/tools/withTimeout';
import { pause } from '@/platform/appState/inTime';
import {
  VPNNativeModule as nativeModule,
  type NativeTunnelStatus,
  type VPNModule,
} from '@/platform/vpnModule';

/** The native tunnel module, or nothing in a build without it. Its `connect` runs the usual engine by default. */
export const VPNNativeModule = nativeModule && withDefaultEngine(nativeModule);

export function isVPNModuleAvailable(): boolean {
  return VPNNativeModule !== undefined;
}

const STATUS_TIMEOUT_MS = 5000;

let hasAnswered = false;

/** The tunnel's status, or null when it can't be read in time. */
export async function readTunnelStatus(): Promise<NativeTunnelStatus | null> {
  if (!VPNNativeModule) return null;
  try {
    const asked = VPNNativeModule.getStatus();
    // Some modules never answer, and while the application isn't in front, no timer would end the wait for them.
    const status = hasAnswered
      ? await withTimeout(asked, STATUS_TIMEOUT_MS, () => null)
      : await Promise.race([asked, pause(STATUS_TIMEOUT_MS)]);
    hasAnswered ||= Boolean(status);
    return status || null;
  } catch {
    return null;
  }
}

const PERMISSION_LIMIT_MS = 5000;

/** True when the user still has to allow this application a VPN; false also when the system doesn't say. */
export async function isVpnPermissionMissing(): Promise<boolean> {
  const asked = VPNNativeModule?.hasVpnPermission?.();
  if (!asked) return false;
  return (await withTimeout(asked, PERMISSION_LIMIT_MS, () => undefined).catch(() => undefined)) === false;
}

export async function readNativeDiagnosticLogs(
  maxBytes: number,
): Promise<{ native?: string; xrayError?: string }> {
  try {
    return (await VPNNativeModule?.getDiagnosticLogs?.(Math.max(1024, Math.trunc(maxBytes)))) ?? {};
  } catch {
    return {};
  }
}

/** Lets the engine fetch its rule sets before the first connect needs them. */
export async function prefetchRuleSets(): Promise<void> {
  try {
    await VPNNativeModule?.prefetchRuleSets?.();
  } catch {
    // The engine fetches them itself when it starts.
  }
}

/** Only iOS keeps such a record. */
export async function drainIosDiagnosticBlackbox(): Promise<Record<string, unknown> | null> {
  return null;
}

/** The module's methods load lazily, so they are inherited and not copied. */
function withDefaultEngine(module: VPNModule): VPNModule {
  return Object.create(module, {
    connect: {
      value: (uri: string, engineId: string = XRAY_ENGINE.id) => module.connect(uri, engineId),
    },
  });
}
