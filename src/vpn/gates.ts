import { createEmitter } from '@/tools/emitter';
import { singleFlight } from '@/tools/singleFlight';
import { storage } from '@/core/storage';
import { readVpnAccessRecord } from '@/core/subscription';
import { pause } from '@/platform/appState/inTime';
import { isWithinLast } from '@/tools/dates';
import { withTimeout } from '@/tools/withTimeout';
import { VPNNativeModule } from './nativeBridge';
import { settled } from './steps';

type VpnAccess =
  | 'allowed'
  /** Its time has run out, but the plan renews by itself, and the service hasn't denied that. */
  | 'renewing'
  /** By what the device knows, the access has run out; the plan may have renewed since. */
  | 'ended'
  | 'refused'
  /** The store didn't answer: no tunnel may start, and one that runs goes on. */
  | 'unreadable';

/** What is stored about the access of whoever is signed in here. */
export async function readVpnAccess(): Promise<VpnAccess> {
  const isSameSession = storage.sameSession();
  try {
    if (!(await storage.getAuthToken())) return 'refused';
    const { access, validUntil, renewsUntil } = await readVpnAccessRecord();
    const end = Number(validUntil);
    if (!isSameSession() || !Number.isFinite(end)) return 'refused';
    if (end > Date.now()) return access === 'true' ? 'allowed' : 'refused';
    if (Number(renewsUntil) > Date.now()) return 'renewing';
    // Free traffic that was used up is there again once its month is over.
    return access === 'true' || end > 0 ? 'ended' : 'refused';
  } catch {
    return 'unreadable';
  }
}

/** Whether somebody is signed in here whose access lets the tunnel run now. */
export async function isVpnSessionAllowed(): Promise<boolean> {
  return (await readVpnAccess()) === 'allowed';
}

const ACCOUNT_LIMIT_MS = 12_000;
const SILENCE_MS = 7000;
const COUNTS_AS_RENEWED_MS = 3_600_000;

let readAccount: (() => Promise<unknown>) | null = null;
/** When the service's silence last counted as a renewal, and for whom. */
let renewal: { at: number; isSameSession(): boolean } | null = null;

/** The session hands in how to read the account anew. */
export function setAccountReader(read: (() => Promise<unknown>) | null): void {
  readAccount = read;
}

/**
 * Where only the time has run out, the account is read first: its plan may have renewed. Some networks let the service
 * answer through the tunnel only, so that its silence counts as a renewal for an hour where the plan renews by itself.
 * Once the tunnel is up, the service is asked all the same, and its answer waited for.
 */
export async function confirmVpnAccess({ isTunnelUp = false } = {}): Promise<VpnAccess> {
  const access = await readVpnAccess();
  if (access !== 'ended' && access !== 'renewing') return access;
  const isRenewing = access === 'renewing';
  const countsAsRenewed = renewal?.isSameSession() && isWithinLast(COUNTS_AS_RENEWED_MS, renewal.at);
  if (isRenewing && !isTunnelUp && countsAsRenewed) return 'allowed';

  const isSameSession = storage.sameSession();
  const answer = settled(readAccount?.() ?? Promise.resolve());
  if (!isRenewing) await withTimeout(answer, ACCOUNT_LIMIT_MS, () => undefined);
  else await (isTunnelUp ? answer : Promise.race([answer, pause(SILENCE_MS)]));
  const outcome = await readVpnAccess();
  // Not "refused": the access is over by what the service has just answered, and the user has to read that.
  if (outcome === 'refused' && isSameSession()) return 'ended';
  if (outcome !== 'renewing') return outcome;
  renewal = { at: Date.now(), isSameSession };
  return 'allowed';
}

const CONSENT_TIMEOUT_MS = 5000;

const consentChanged = createEmitter<void>();
let answerConsent: ((given: boolean) => void) | null = null;

const consent = singleFlight(async () => {
  if (await hasConsent()) return true;
  return new Promise<boolean>((resolve) => {
    answerConsent = resolve;
    consentChanged.emit();
  });
});

/** Resolves once the user has agreed to what the VPN does with data; asks unless that was done before. */
export async function requestAndroidVpnConsent(): Promise<boolean> {
  if (!VPNNativeModule?.hasVpnDataConsent || !VPNNativeModule.acceptVpnDataConsent) return false;
  return consent();
}

/** Answers the waiting request; called when the sheet has closed. */
export function resolveAndroidVpnConsent(given: boolean): void {
  const answer = answerConsent;
  answerConsent = null;
  consentChanged.emit();
  answer?.(given);
}

export function isVpnConsentRequested(): boolean {
  return answerConsent !== null;
}

export function subscribeToVpnConsent(listener: () => void): () => void {
  return consentChanged.subscribe(listener);
}

let lastAnswer = false;

/** What the native side said last holds when it fails: a tunnel that comes back must not wait for the user. */
async function hasConsent(): Promise<boolean> {
  try {
    const asked = VPNNativeModule?.hasVpnDataConsent?.();
    if (asked) lastAnswer = Boolean(await withTimeout(asked, CONSENT_TIMEOUT_MS, () => lastAnswer));
  } catch {
    // The last answer holds.
  }
  return lastAnswer;
}

const PERMISSION_TIMEOUT_MS = 60_000;

/**
 * Asks for the system's VPN permission ahead of a connect. Only true is a grant; the native module may also
 * answer with nothing, after which the caller may ask once more.
 */
export async function requestVpnPermissionBeforeConnect(): Promise<boolean | null | undefined> {
  if (!VPNNativeModule) return true;
  try {
    if (!(await requestAndroidVpnConsent())) return false;
    if (!VPNNativeModule.prepareVpnPermission) return true;
    return await withTimeout(VPNNativeModule.prepareVpnPermission(), PERMISSION_TIMEOUT_MS, () => false);
  } catch {
    return false;
  }
}
