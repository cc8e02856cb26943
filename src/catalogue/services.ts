import type { ApiResult } from '@/api/result';
import type { Location, VlessUriMap } from '@/core/records';
import type { storage } from '@/core/storage';
import type { AppStateMonitor } from '@/platform/appState/types';
import type { NetworkMonitor } from '@/platform/network/types';
import type { VPNModule } from '@/platform/vpnModule';
import type { RoutingOverlay } from '@/routing/overlayTypes';

/** What the location cache works with. */
export interface CatalogueServices {
  storage: typeof storage;
  api: {
    getVlessSubscription(accessToken?: string): Promise<ApiResult<SubscriptionSource>>;
    getLocations(accessToken?: string): Promise<ApiResult<Location[]>>;
    pingLocations(locations: Location[]): Promise<ApiResult<Location[]>>;
  };
  fetchIsOnline(): Promise<boolean>;
  /** The text behind a subscription link, or null. */
  fetchSubscriptionUrlBody(url: string): Promise<string | null>;
  network: Pick<NetworkMonitor, 'fetch'>;
  appState: AppStateMonitor;
  vpnModule: Pick<VPNModule, 'saveLteConfigs'> | undefined;
  routing: RoutingPort;
  now(): number;
}

/** Either may be empty. */
export interface SubscriptionSource {
  subscription_url: string;
  subscription_base64: string;
}

/** The connection follows the catalogue, and the catalogue looks at the connection. */
export interface VpnMachinePort {
  getSnapshot(): { context: { location: Location | null } };
  applySubscriptionUriMapUpdated(uriById: VlessUriMap): void;
}

/** The routing profile that a subscription may carry. */
interface RoutingPort {
  overlayFromHappLink(link: string): RoutingOverlay | null;
  serializeRoutingOverlay(overlay: RoutingOverlay): string;
  syncRoutingRulesToNative(): Promise<void>;
}

/** Work that ends when the session or the catalogue it was started for does. */
export interface CatalogueWork {
  /** The catalogue it belongs to; each sign-out starts another. */
  readonly generation: number;
  isCurrent(): boolean;
  /** Waits, and raises an error when the work has gone out of date meanwhile. */
  until<T>(step: Promise<T> | T): Promise<T>;
  /** Queues a write behind the earlier ones and waits for it like `until`. */
  write(operation: () => Promise<void>): Promise<void>;
}

/** Endless for a time in the future: the clock has been set back since. */
export function msSince(time: number, now: number): number {
  return time > now ? Infinity : now - time;
}
