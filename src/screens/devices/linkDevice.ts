import { apiService } from '@/api/apiService';
import type { SubscriptionDeviceOutcome } from '@/api/endpoints/devices';
import type { ApiFailure } from '@/api/result';
import { deviceKind } from './deviceDisplay';

/** The last try that got no answer, with the devices that were there before it. */
interface Unanswered {
  asked: string;
  known: ReadonlySet<string>;
}

/**
 * Adds devices that use the subscription link. A device that was made without the application hearing of it is
 * found again when the user asks a second time: another one would take another slot.
 */
export function createLinkDeviceMaker() {
  let unanswered: Unanswered | null = null;

  return async (platform: string, name: string): Promise<SubscriptionDeviceOutcome> => {
    // Without the list nobody could tell later what the service has made.
    const answer = await apiService.getDevices();
    if (!answer.success) return failed(answer);
    const devices = answer.data.filter((device) => deviceKind(device) === 'subscription');
    const asked = JSON.stringify([platform, name.trim()]);

    const before = unanswered?.asked === asked ? unanswered.known : null;
    const made = before && devices.find(({ id }) => !before.has(id));
    if (made) {
      const connect = await apiService.getSubscriptionDeviceConnect(made.id);
      if (!connect.success) return failed(connect);
      unanswered = null;
      return { ok: true, device: made, connect: connect.data };
    }

    const outcome = await apiService.createSubscriptionDevice(platform, name);
    const isUnclear = !outcome.ok && (outcome.reason === 'network' || outcome.reason === 'unknown');
    unanswered = isUnclear ? { asked, known: new Set(devices.map(({ id }) => id)) } : null;
    return outcome;
  };
}

function failed({ httpStatus, error = '' }: ApiFailure): SubscriptionDeviceOutcome {
  return { ok: false, reason: httpStatus === undefined ? 'network' : 'unknown', message: error };
}
