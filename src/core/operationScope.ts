import { keychain } from '@/platform/keychain';
import { getDeviceId } from './identity';
import { AccessOperationError } from './operationRules';
import type { OperationScope } from './records';
import { keychainService } from './secureStore';
import { storage } from './storage';

/** Who may run protected operations now; null without a complete session. */
export async function accessOperationScope(): Promise<OperationScope | null> {
  const epoch = storage.getSessionEpoch();
  try {
    const [user, role, installationId, token] = await Promise.all([
      storage.getUserData(),
      storage.getUserRole(),
      getDeviceId(),
      storage.getAuthToken(),
    ]);
    const ownerId = String(user?.id ?? '');
    if (storage.getSessionEpoch() !== epoch || !token || !ownerId) return null;
    return { ownerId, installationId, epoch, canManage: role === 'owner' };
  } catch {
    return null; // a session that can't be read can't vouch for an operation
  }
}

/** Where an operation journal lives: one keychain entry for each scope. */
export function protectedOperationStorage(entryName: (scope: OperationScope) => string) {
  const serviceOf = (scope: OperationScope) => keychainService(entryName(scope));
  return {
    async read(scope: OperationScope): Promise<string | null> {
      const entry = await keychain.getGenericPassword({ service: serviceOf(scope) });
      return entry ? entry.password : null;
    },
    async write(scope: OperationScope, text: string): Promise<void> {
      const service = serviceOf(scope);
      try {
        await keychain.setGenericPassword('corvath_operation', text, { service });
      } catch {
        throw new AccessOperationError('operation_storage_unavailable');
      }
    },
  };
}
