import { createEmitter } from '@/tools/emitter';
import { singleFlight } from '@/tools/singleFlight';
import { storage } from '@/core/storage';
import { accessAnswers, readVpnAccessRecord } from '@/core/subscription';
import { appState } from '@/platform/appState';
import { pause } from '@/platform/appState/inTime';
import { isWithinLast } from '@/tools/dates';
import { delay, withTimeout } from '@/tools/withTimeout';
import { VPNNativeModule } from './nativeBridge';
import { settled } from './steps';

type VpnAccess =
  /** By what the service has last said, there is access, and its time isn't over. */
  | 'allowed'
  /** Only the service knows. */
  | 'unsure'
  /** Nobody is signed in, or the account is changing. */
  | 'refused'
  /** The store didn't answer: no tunnel may start, and one that runs goes on. */
  | 'unreadable';

/** What the device knows about the access of whoever is signed in here. */
export async function readVpnAccess(): Promise<VpnAccess> {
  const isSameSession = storage.sameSession();
  try {
    if (!(await storage.getAuthToken())) return 'refused';
    const { access, validUntil } = await readVpnAccessRecord();
    if (!isSameSession() || validUntil === '0') return 'refused';
    return access === 'true' && Number(validUntil) > Date.now() ? 'allowed' : 'unsure';
  } catch {
    return 'unreadable';
  }
}

/** Whether somebody is signed in here whose access lets the tunnel run now. */
export async function isVpnSessionAllowed(): Promise<boolean> {
  return (await readVpnAccess()) === 'allowed';
}

const SILENCE_MS = 7000;
const SILENCE_COUNTS_MS = 3_600_000;
const TUNNEL_SILENCE_MS = 25_000;
/** The first request through a new tunnel may fail. */
const TUNNEL_TRIES = 3;
const NEXT_TRY_MS = 2000;

let readAccount: (() => Promise<unknown>) | null = null;
/** When the service last left a connect without an answer, and whose. */
let silence: { at: number; isSameSession(): boolean } | null = null;

/** The session hands in how to read the account anew. */
export function setAccountReader(read: (() => Promise<unknown>) | null): void {
  readAccount = read;
}

/**
 * The one judge of who may connect. Nobody but the service refuses an account: where the device isn't sure, the service
 * is asked. Some networks let it answer through the tunnel only, so that the tunnel comes up without its answer, and
 * the service is asked there.
 */
export async function confirmVpnAccess({ isTunnelUp = false } = {}): Promise<
  Exclude<VpnAccess, 'unsure'> | 'ended'
> {
  const access = await readVpnAccess();
  if (access !== 'unsure') return access;
  const isSameSession = storage.sameSession();
  const wasSilent = silence?.isSameSession() && isWithinLast(SILENCE_COUNTS_MS, silence.at);
  // Out of sight the wait would be over at once, and pass for the service's silence.
  if (!isTunnelUp && (wasSilent || appState.current() !== 'active')) return 'allowed';

  let isInSight = appState.current() === 'active';
  const stopWatching = appState.subscribe(() => {
    isInSight = false;
  });
  const hasAccess = isTunnelUp
    ? await askService(TUNNEL_TRIES, delay(TUNNEL_SILENCE_MS))
    : await askService(1, pause(SILENCE_MS));
  stopWatching();
  const outcome = await readVpnAccess();
  if (outcome !== 'unsure') return outcome;
  // A yes holds whatever the device's clock makes of its date.
  if (hasAccess !== null) return hasAccess ? 'allowed' : 'ended';
  // Out of sight the tries follow at once, and their silence ends nothing: the return asks again.
  if (isTunnelUp) return !isInSight || (await isAccessLasting()) ? 'allowed' : 'ended';
  silence = { at: Date.now(), isSameSession };
  return 'allowed';
}

/** What the service says about the access; null when it is silent until the limit, or at each of the tries. */
async function askService(tries: number, limit: Promise<void>): Promise<boolean | null> {
  const heard = { answer: null as boolean | null };
  const stopListening = accessAnswers.subscribe((hasAccess) => {
    heard.answer = hasAccess;
  });
  let isOver = false;
  const ask = async () => {
    for (let left = tries; left > 0 && !isOver; left--) {
      await settled(readAccount?.() ?? Promise.resolve());
      if (heard.answer !== null) return;
      if (left > 1) await pause(NEXT_TRY_MS);
    }
  };
  await Promise.race([ask(), limit]);
  isOver = true;
  stopListening();
  return heard.answer;
}

/** Whether the service's last word was a yes to an access that goes on by itself. */
async function isAccessLasting(): Promise<boolean> {
  const { access, renews } = await readVpnAccessRecord();
  return access === 'true' && renews === 'true';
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
