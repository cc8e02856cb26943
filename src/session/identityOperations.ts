import { apiService } from '@/api/apiService';
import { createAccessOperationJournal, newOperationKey, operationStoreKey } from '@/core/accessOperations';
import { accessOperationScope, protectedOperationStorage } from '@/core/operationScope';
import { createIdentityOperationJournal, identityStoreKey } from './identityJournal';

const services = {
  scope: accessOperationScope,
  send: apiService.accessOperationRequest,
  newKey: newOperationKey,
};

/** The journal of this installation. A sign-out keeps it: the next sign-in finds out what became of the request. */
export const identityOperations = createIdentityOperationJournal({
  ...services,
  ...protectedOperationStorage(identityStoreKey),
  enabled: apiService.accountIdentitiesSupported,
});

/** The same for replaced accesses, in an entry of its own. */
export const accessOperations = createAccessOperationJournal({
  ...services,
  ...protectedOperationStorage(operationStoreKey),
  enabled: apiService.accessOperationSupported,
});
