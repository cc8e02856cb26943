/*
 * Reads the subscription and its servers, and changes what costs money: renewal, retention offers
 * and the payment method. Calls that could lead to a payment ask `canStartYooKassaCheckout` first
 * and stop without a request when it says no. Simple answers pass through `resultOf`; those with
 * several outcomes are read by hand and turn exceptions into a result. Payment method calls also
 * carry the session epoch, so they belong to the session in which the caller began.
 */
import { handleError, type ApiResult } from '@/api/result';
import { asRecord, type JsonRecord } from '@/tools/jsonRecord';
import { api } from '@/api/transport';
import { decodeSubscriptionPayload } from '@/servers/subscriptionLink';
import { apiPath } from '@/tools/path';
import { canStartYooKassaCheckout } from '@/core/paymentPolicy';
import type { RenewalRetentionOffer, Subscription } from '@/core/records';
import { normalizeRenewalOffer, normalizeRenewalSummary } from '@/core/renewal';
import { storage } from '@/core/storage';
import { normalizeSubscription } from '@/core/subscriptionRecord';

import { CHECKOUT_UNAVAILABLE } from './checkoutGate';
import { resultOf } from './envelope';

/**
 * Both text fields are empty, not absent, when the answer lacks them, so callers test for empty
 * text.
 */
export interface VlessSubscriptionSource {
  subscription_url: string;
  subscription_base64: string;
  /** The lines of the decoded body that name a VLESS server. */
  configs: string[];
}

/**
 * These fields go into the request body next to `autoRenew`. The backend refuses a change whose
 * expected revision is no longer current.
 */
export interface RenewalChange {
  retentionOfferId?: string;
  retentionReason?: string;
  expectedRenewalRevision?: string;
}

export type PaymentMethodBinding =
  | { status: 'pending'; confirmation_url?: string; binding_token?: string }
  | { status: 'active'; subscription?: JsonRecord }
  | { status: 'canceled' };

export function getSubscription(): Promise<ApiResult<Subscription>> {
  // An answer that cannot be normalised gives null, which is turned into undefined, the value by
  // which a builder rejects an answer.
  return resultOf(
    api.hedgedGet('/subscription/me/', { timeout: 6000 }),
    (data) => normalizeSubscription(data) ?? undefined,
  );
}

export function getSubscriptionQuickLink(): Promise<ApiResult<{ user_id?: unknown; expires_at?: unknown }>> {
  return resultOf(api.get('/subscription/quick-link/'), undefined, 'Неверный формат ответа quick-link');
}

/** Switches the automatic renewal, on its own or by taking a retention offer. */
export async function updateSubscription(
  autoRenew: boolean,
  extra: RenewalChange = {},
): Promise<ApiResult<JsonRecord>> {
  // Only switching renewal on or taking an offer needs the checkout. `updateSubscription(false)`
  // skips the check, so a user can stop renewing even where paying is not possible.
  if ((autoRenew || extra.retentionOfferId) && !(await canStartYooKassaCheckout())) {
    return CHECKOUT_UNAVAILABLE;
  }
  return resultOf(api.patch('/subscription/update_subscription/', { autoRenew, ...extra }));
}

export async function renewSubscription(): Promise<ApiResult> {
  if (!(await canStartYooKassaCheckout())) return CHECKOUT_UNAVAILABLE;
  try {
    // `data` is the whole response body here, not the part under its own `data` key as with
    // `resultOf`.
    return { success: true, data: (await api.post('/subscription/renew/')).data };
  } catch (failure) {
    return handleError(failure);
  }
}

/** The discount for a user who is about to stop renewing; null when there is none. */
export async function getRenewalRetentionOffer(): Promise<ApiResult<RenewalRetentionOffer | null>> {
  // Shared by each way of having nothing to offer. It is a success, so callers can tell it from an
  // offer that failed to load.
  const none = { success: true as const, data: null };
  if (!(await canStartYooKassaCheckout())) return none;
  try {
    const config = await api.get('/app-config/', { params: { platform: 'android' }, timeout: 10_000 });
    // Anything but a literal true, including a missing flag, means no offer, and the offer itself
    // is then never requested.
    if (config.data?.data?.feature_flags?.mobile_renewal_retention_v1 !== true) return none;
    const { data: body } = await api.post('/subscription/retention_offer/', {});
    if (body?.success !== true) return { success: false, error: 'temporarily_unavailable' };
    // Only an explicit null says that there is no offer. A missing one goes on to the normaliser
    // and ends as "invalid_offer".
    if (body.data?.offer === null) return none;
    const offer = normalizeRenewalOffer(body.data?.offer, normalizeRenewalSummary(body.data?.renewal));
    return offer ? { success: true, data: offer } : { success: false, error: 'invalid_offer' };
  } catch {
    // Covers the configuration request as well: if the flag cannot be read, the offer is
    // unavailable, not absent.
    return { success: false, error: 'temporarily_unavailable' };
  }
}

export async function getPaymentMethodBindingAvailability(epoch: number): Promise<boolean> {
  if (!(await canStartYooKassaCheckout())) return false;
  try {
    const { data: body } = await api.get('/subscription/payment-method/', {
      timeout: 8000,
      _requiredSessionEpoch: epoch,
    });
    // Both values must be exactly true. A refusal, an odd answer or a failed request all read as
    // not available.
    return body?.success === true && body.data?.available === true;
  } catch {
    return false;
  }
}

/** Starts binding a payment method; with the token of a binding already started, asks how it went. */
export async function bindPaymentMethod(
  epoch: number,
  bindingToken?: string,
): Promise<ApiResult<PaymentMethodBinding>> {
  // Only starting a binding is gated. One already under way can still be asked about after the
  // checkout has become unavailable.
  if (!bindingToken && !(await canStartYooKassaCheckout())) return CHECKOUT_UNAVAILABLE;
  try {
    const { data: body } = await api.post(
      '/subscription/payment-method/',
      bindingToken ? { binding_token: bindingToken } : {},
      { timeout: 15_000, _requiredSessionEpoch: epoch },
    );
    // A missing or unfamiliar status is not in the list, so it becomes a failure and callers meet
    // only the three states of the type.
    const known = ['pending', 'active', 'canceled'].includes(body?.data?.status);
    return body?.success === true && known ? { success: true, data: body.data } : { success: false };
  } catch (failure) {
    return handleError(failure);
  }
}

/** With a token, that of the account which is about to enter with it. */
export function getVlessSubscription(accessToken?: string): Promise<ApiResult<VlessSubscriptionSource>> {
  return resultOf(
    async () => {
      // Without a token it would be refused, and keep the catalogue of a guest who registers meanwhile waiting.
      if (!(accessToken ?? (await storage.getAuthToken()))) throw new Error('Нет данных подписки');
      return api.hedgedGet('/subscription/vless/', { timeout: 120_000, accessToken });
    },
    (data) => {
      // Values that are not text become empty text, so an answer with only one usable field still
      // succeeds.
      const base64 = textOf(data.subscription_base64);
      return {
        subscription_url: textOf(data.subscription_url),
        subscription_base64: base64,
        configs: vlessLines(base64),
      };
    },
    'Нет данных подписки',
  );
}

/** The server line for one device and location; absent data when the backend has none. */
export function getVlessConfig(
  deviceId: string,
  locationId?: string,
  signal?: AbortSignal,
): Promise<ApiResult<string | undefined>> {
  const request = api.get(apiPath`/devices/${deviceId}/vless_config/`, {
    params: { locationId },
    timeout: 8000,
    signal,
  });
  // The line is wrapped in an object because a builder returning plain undefined would make the
  // result a failure. The wrapper is taken off again afterwards, which leaves success with
  // undefined data when there is no line.
  return resultOf(request, (data) => ({ config: asRecord(data)?.config as string | undefined })).then(
    (result) => (result.success ? { success: true, data: result.data.config } : result),
  );
}

/**
 * Gives an empty list both for empty input and for a body that cannot be decoded. Trimming serves
 * only the comparison; the kept lines retain their own spacing.
 */
function vlessLines(base64: string): string[] {
  if (!base64) return [];
  try {
    return decodeSubscriptionPayload(base64)
      .split('\n')
      .filter((line) => line.trim().startsWith('vless://'));
  } catch {
    return []; // the caller falls back to the subscription address
  }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
