/*
 * Turns accounts, sessions and devices into the JSON that endpoints send. Status is worked out by
 * planStatus on each call, so a plan whose time has run out reads as expired though its stored
 * status is unchanged. meRecord gathers the results of the others, and allowance feeds both it and
 * subscriptionRecord, so the limits agree in snake case and camel case.
 */
import type { Json } from './http';
import { usedSlots } from './accounts';
import { planStatus } from './plans';
import { Account, Device, Plan, Session } from './state';
import { renewalRecord } from './renewal';

/** The records that several endpoints answer with. */
export function userRecord(account: Account, session: Session): Json {
  // The role comes from the session, not the account, so two sessions of one account may differ.
  // An email that is present counts as verified.
  return {
    id: account.id,
    telegramId: account.telegramId,
    name: account.name,
    email: account.email,
    emailVerified: account.email !== null,
    role: session.role,
    accountSession: accountSessionOf(session),
  };
}

/** Only an owner's session may manage the account. */
export function accountSessionOf(session: Session): Json | null {
  if (session.role !== 'owner') return null;
  return { version: 2, kind: 'identity', canManageAccount: true };
}

export function subscriptionRecord(account: Account): Json {
  const { plan } = account;
  // A trial that ended yesterday gives status "expired", isActive false and isTrial true, because
  // the stored status is still "trial".
  const status = planStatus(plan);
  return {
    id: account.id,
    telegramId: account.telegramId,
    status,
    isActive: isActive(plan),
    isTrial: status === 'trial' || (status === 'expired' && plan.status === 'trial'),
    expiresAt: plan.endsAt,
    trialStartedAt: plan.trialStartedAt,
    trialEndsAt: plan.trialEndsAt,
    autoRenew: plan.autoRenew,
    renewalSummary: renewalRecord(plan),
    createdAt: account.createdAt,
    deviceCount: usedSlots(account),
    maxDevices: plan.maxDevices,
    devicesUsed: usedSlots(account),
    devicesLimit: plan.maxDevices,
    ...(plan.paymentMethod && {
      cardLast4: plan.paymentMethod.last4,
      cardNetwork: plan.paymentMethod.network,
      cardExpMonth: plan.paymentMethod.expMonth,
      cardExpYear: plan.paymentMethod.expYear,
      paymentMethodType: plan.paymentMethod.type,
    }),
    ...(plan.retention && {
      retentionDiscountPercent: plan.retention.percent,
      retentionDiscountReason: plan.retention.reason,
      retentionDiscountAcceptedAt: plan.retention.acceptedAt,
    }),
    ...camelCase(allowance(account)),
  };
}

/**
 * subscription_ends_at looks at the stored status, so it keeps its date after paid time has run
 * out, while status turns to "expired".
 */
export function meRecord(account: Account, session: Session, flags: Json): Json {
  const { plan } = account;
  return {
    user: userRecord(account, session),
    subscription: subscriptionRecord(account),
    account: {
      status: planStatus(plan),
      expires_at: plan.endsAt,
      subscription_ends_at: plan.status === 'paid' ? plan.endsAt : null,
      trial_started_at: plan.trialStartedAt,
      trial_ends_at: plan.trialEndsAt,
    },
    entitlements: {
      ...allowance(account),
      status: planStatus(plan),
      expires_at: plan.endsAt,
      devices_used: usedSlots(account),
      devices_limit: plan.maxDevices,
    },
    feature_flags: flags,
    role: session.role,
    accountSession: accountSessionOf(session),
    owner: { id: account.id, is_self: session.role !== 'child', display_name: account.name },
    server_time: new Date().toISOString(),
  };
}

/**
 * Without an installationId, or with an empty one, isCurrent is left out rather than set to false.
 * editableName wins over name unless it is null or undefined.
 */
export function deviceRecord(device: Device, account: Account, installationId?: string): Json {
  const online = device.vpnState === 'connected';
  return {
    id: device.id,
    telegramId: account.telegramId,
    clientDeviceId: device.clientDeviceId,
    replacementRevision: device.revision,
    name: device.editableName ?? device.name,
    editableName: device.editableName ?? device.name,
    type: device.type,
    platform: device.platform,
    modelName: device.modelName,
    formFactor: device.formFactor,
    displayFormFactor: device.displayFormFactor,
    isActive: device.isActive,
    createdAt: device.createdAt,
    lastSeenAt: device.lastSeenAt,
    kind: device.clientDeviceId ? 'app' : 'subscription',
    isOnline: online,
    lastOnlineAt: device.lastSeenAt,
    ...(installationId && { isCurrent: device.clientDeviceId === installationId }),
  };
}

/**
 * A free plan isn't active; allowance lets it connect by a check of its own.
 */
function isActive(plan: Plan): boolean {
  const status = planStatus(plan);
  return status === 'trial' || status === 'paid';
}

/** What the plan allows: connecting, speed and traffic. */
function allowance({ plan }: Account): Json {
  const free = planStatus(plan) === 'free';
  const limit = plan.trafficLimitBytes;
  const used = plan.trafficUsedBytes;
  // A null limit means unlimited and can't be exhausted; a limit of 0 is exhausted at once.
  const exhausted = limit !== null && used >= limit;
  // With 2.5 of 3 GB used the ratio is about 0.83, which sets the 80 % warning. A limit of 0 gives
  // null instead of dividing by zero.
  const ratio = limit ? Math.min(1, used / limit) : null;
  return {
    can_connect: (isActive(plan) || free) && !exhausted,
    full_speed: isActive(plan),
    speed_limit_mbps: free ? 10 : null,
    default_location_id: free ? 'se' : null,
    traffic_limit_gb: limit === null ? null : limit / 1_073_741_824,
    traffic_limit_bytes: limit,
    traffic_used_bytes: limit === null ? null : used,
    traffic_remaining_bytes: limit === null ? null : Math.max(0, limit - used),
    traffic_used_ratio: ratio,
    traffic_warning_80: ratio !== null && ratio >= 0.8,
    traffic_exhausted: exhausted,
    traffic_reset_at: plan.trafficResetAt,
  };
}

/**
 * Renames the top level only. The pattern also matches a digit after the underscore, so
 * traffic_warning_80 becomes trafficWarning80.
 */
function camelCase(record: Json): Json {
  return Object.fromEntries(
    Object.entries(record).map(([key, value]) => [
      key.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase()),
      value,
    ]),
  );
}
