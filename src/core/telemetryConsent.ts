import { APP_STORAGE_KEYS } from './storageKeys';
import { crashReporter } from '@/platform/crashReporter';
import { createSerialChain } from '@/tools/serialChain';
import { storage } from './storage';

/** Whether this build may use outside telemetry services at all. */
export const allowsThirdPartyTelemetry: boolean = true;

export const ANALYTICS_PREFERENCE_KEY = APP_STORAGE_KEYS.analyticsPreference;
const DISCLOSURE_KEY = APP_STORAGE_KEYS.vpnPrivacyDisclosure;
const DISCLOSURE_VERSION = '3';

let enabled = false;
let known = false;
let generation = 0;
let hydration: Promise<boolean> | null = null;
const listeners = new Set<(enabled: boolean) => void>();
const housekeeping = createSerialChain();

export async function hasAcceptedPrivacyDisclosure(): Promise<boolean> {
  return (await readOrNull(DISCLOSURE_KEY)) === DISCLOSURE_VERSION;
}

/** Fails when the choice can't be stored, so that the user can be asked again. */
export async function acceptPrivacyDisclosure(analytics: boolean): Promise<void> {
  await storage.setString(ANALYTICS_PREFERENCE_KEY, String(analytics));
  await storage.setString(DISCLOSURE_KEY, DISCLOSURE_VERSION);
}

/** Off until the stored choice has been read or the user has chosen. */
export const isTelemetryEnabled = (): boolean => enabled;
/** Raised by every choice; work that awaits drops its result when it has moved on. */
export const getTelemetryGeneration = (): number => generation;

/** Takes effect at once; the result resolves when the crash reporter has been told. */
export function setTelemetryConsent(consent: boolean): Promise<void> {
  enabled = consent;
  known = true;
  generation++;
  for (const listener of [...listeners]) {
    try {
      listener(consent);
    } catch {
      // One listener's fault must not keep the next from hearing of a withdrawal.
    }
  }
  return housekeeping(tidyCrashReporter);
}

export function hydrateTelemetryConsent(): Promise<boolean> {
  if (known) return Promise.resolve(enabled);
  hydration ??= (async () => {
    const startedIn = generation;
    const stored = await readTelemetryConsent();
    // The user may have chosen while the store was being read.
    if (generation === startedIn) await setTelemetryConsent(stored);
    return enabled;
  })();
  return hydration;
}

export async function readTelemetryConsent(): Promise<boolean> {
  const [accepted, preference] = await Promise.all([
    hasAcceptedPrivacyDisclosure(),
    readOrNull(ANALYTICS_PREFERENCE_KEY),
  ]);
  return accepted && isConsentValueEnabled(preference);
}

export const isConsentValueEnabled = (stored: string | null | undefined): boolean => stored === 'true';

export function onTelemetryConsentChange(listener: (enabled: boolean) => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function waitForTelemetryNativeConsent(): Promise<void> {
  return housekeeping(() => undefined);
}

/** Reports leave only by an explicit send, so automatic collection stays off whatever the consent. */
async function tidyCrashReporter(): Promise<void> {
  try {
    await crashReporter.setCollectionEnabled(false);
    await crashReporter.deleteUnsentReports();
    if (!enabled) await crashReporter.setUserId('');
  } catch {
    // A build without the service has nothing to tidy.
  }
}

function readOrNull(key: string): Promise<string | null> {
  return storage.getString(key).catch(() => null);
}
