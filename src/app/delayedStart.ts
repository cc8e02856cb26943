import { afterInteractions } from '@/tools/afterInteractions';
import { appLog } from '@/core/appLog';
import { captureMessage, initSentry } from '@/core/crashReporting';
import { installAnalyticsLifecycle, installVpnAnalytics } from '@/telemetry/analyticsInstallers';
import { drainIosDiagnosticBlackbox } from '@/vpn/nativeBridge';

const ANALYTICS_DELAY_MS = 3500;
const MONITORING_DELAY_MS = 8000;

/** Starts what must not compete with the first screens; the result ends or calls off all of it. */
export function startDelayedServices(): () => void {
  const removers: (() => void)[] = [];
  const steps = [
    afterInteractions(() => {
      removers.push(installAnalyticsLifecycle(), installVpnAnalytics());
    }, ANALYTICS_DELAY_MS),
    afterInteractions(() => {
      initSentry().catch(() => undefined);
      reportTunnelEnd().catch(() => undefined);
    }, MONITORING_DELAY_MS),
  ];
  return () => {
    for (const step of steps) step.cancel();
    for (const remove of removers) remove();
  };
}

/** What the tunnel's own process last wrote about itself, where the system lets it keep such a record. */
async function reportTunnelEnd(): Promise<void> {
  const record = await drainIosDiagnosticBlackbox();
  if (!record) return;
  if (String(record.reason).startsWith('memoryCritical')) {
    appLog.info('ios-ne', 'tunnel memory peak (blackbox)', record);
    return;
  }
  appLog.warn('ios-ne', 'tunnel stopped (blackbox)', record);
  captureMessage('ios_ne_tunnel_stopped', record, 'warning');
}
