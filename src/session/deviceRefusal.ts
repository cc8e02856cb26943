import type { ApiFailure } from '@/api/result';
import { i18n } from '@/i18n/i18n';
import type { TextKey } from '@/i18n/textKey';
import { wordsOfService } from './signInErrors';

const KNOWN: Readonly<Record<string, TextKey>> = {
  owner_required: 'devices.sharedSubscriptionReadOnly',
  child_forbidden: 'devices.sharedSubscriptionReadOnly',
  bad_platform: 'devices.add.platformRequired',
  invite_owner_inactive: 'devices.add.notActiveBody',
  invite_rate_limited: 'invite.rateLimited',
  rate_limited: 'invite.rateLimited',
};

/** Why the service would not change the account's devices; null when it says nothing that can be shown. */
export function deviceRefusal(answer: ApiFailure): string | null {
  const code = answer.errorCode ?? '';
  return Object.hasOwn(KNOWN, code) ? i18n.t(KNOWN[code]!) : wordsOfService(answer);
}
