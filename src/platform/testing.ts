import { createMemoryStore } from './simulated/memoryStore';
import { createStoredKeychain } from './simulated/keychain';
import { controlled } from './simulated/controls';
import { simulatedBackground } from './simulated/background';
import { simulatedPush } from './simulated/push';
import { simulatedTelemetry } from './simulated/telemetry';
import { simulatedUpdater } from './simulated/updater';
import { simulatedVpn } from './simulated/vpn';
import { pressBack, resetWorld, setNetwork, world } from './simulated/world';

const plain = createMemoryStore();
const secrets = createMemoryStore();
const keyValue = controlled(plain);
const keychain = controlled(createStoredKeychain(secrets));

/** The simulated device that tests run on. Everything of it is new for each test. */
export const simulated = {
  world,
  vpn: simulatedVpn,
  background: simulatedBackground,
  push: simulatedPush,
  telemetry: simulatedTelemetry,
  updater: simulatedUpdater,
  keyValue: { ...keyValue, entries: plain.entries },
  /** `entries` is keyed by service and holds the JSON of `{username, password}`. */
  keychain: { ...keychain, entries: secrets.entries },
  setNetwork,
  pressBack,
  /** The secret that the keychain holds under a service, or null. */
  secret(service: string): string | null {
    const text = secrets.entries.get(service);
    return text === undefined ? null : JSON.parse(text).password;
  },
  reset(): void {
    plain.entries.clear();
    secrets.entries.clear();
    keyValue.controls.reset();
    keychain.controls.reset();
    simulatedVpn.reset();
    simulatedBackground.reset();
    simulatedPush.reset();
    simulatedTelemetry.reset();
    simulatedUpdater.reset();
    resetWorld();
  },
};
