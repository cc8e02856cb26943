/*
 * Flattens the imported modules into one object by spreading their exports. Spreading goes by
 * name, so where two modules export the same name the one spread later silently replaces the
 * earlier; give a new export a name that no other module uses. The two methods of `api` are bound
 * because, called as members of this object, they would otherwise get `apiService` as `this`
 * instead of the transport.
 */
import * as accountRecords from './accountRecords';
import * as commerceRecords from './commerceRecords';
import * as deviceRecords from './deviceRecords';
import * as account from './endpoints/account';
import * as commerce from './endpoints/commerce';
import * as devices from './endpoints/devices';
import * as heartbeat from './endpoints/heartbeat';
import * as invites from './endpoints/invites';
import * as messaging from './endpoints/messaging';
import * as signIn from './endpoints/signIn';
import * as subscription from './endpoints/subscription';
import * as support from './endpoints/support';
import * as telemetry from './endpoints/telemetry';
import * as locationRecords from './locationRecords';
import * as publicPaths from './publicPaths';
import * as result from './result';
import { api, isTimeoutOrUnreachable } from './transport';

/** The backend, as the rest of the application calls it: every endpoint method and record normaliser together. */
export const apiService = {
  ...result,
  ...publicPaths,
  ...accountRecords,
  ...deviceRecords,
  ...locationRecords,
  ...commerceRecords,
  ...account,
  ...signIn,
  ...subscription,
  ...devices,
  ...heartbeat,
  ...invites,
  ...commerce,
  ...messaging,
  ...telemetry,
  ...support,
  isTimeoutOrUnreachable,
  getApiBaseUrl: api.getApiBaseUrl.bind(api),
  refreshTokenOnce: api.refreshTokenOnce.bind(api),
};

/**
 * Derived from the object, so an export added to a spread module appears here without a second
 * declaration.
 */
export type ApiService = typeof apiService;
