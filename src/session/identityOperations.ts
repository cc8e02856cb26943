import { apiService } from '@/api/apiService';
import { newOperationKey } from '@/core/accessOperations';
import { accessOperationScope, protectedOperationStorage } from '@/core/operationScope';
import { createIdentityOperationJournal, identityStoreKey } from './identityJournal';

/** The journal of this installation. A sign-out keeps it: the next sign-in finds out what became of the request. */
export const identityOperations = createIdentityOperationJournal({
  scope: accessOperationScope,
  ...protectedOperationStorage(identityStoreKey),
  send: apiService.accessOperationRequest,
  enabled: apiService.accountIdentitiesSupported,
  newKey: newOperationKey,
});
