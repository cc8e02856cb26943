import { PlayDistributionNativeModule } from '@/platform/playDistribution';
import { StoreKitNativeModule } from '@/platform/storeKit';
import { VPNNativeModule } from '@/platform/vpnModule';
import { APP_CONFIG, TELEGRAM_BOT_USERNAME, YOOKASSA_DOMAIN } from './config';
import { TELEGRAM_LINK_HOST } from '@/platform/links/types';
import { withTimeout } from '@/tools/withTimeout';

/** The purchase page on the service's website, as App Store builds may offer it. */
interface AppleDistribution {
  canOpenRussianPurchaseLink(): Promise<boolean>;
  openRussianPurchaseLink(): Promise<void>;
}

/** What a screen needs to know before it offers the hosted checkout. */
export interface StorePaymentPolicy {
  useStoreKit: boolean;
  checkingCountry: boolean;
  canUseYooKassa: boolean;
  retryCountry: () => void;
}

export const isAppStoreBuild: boolean = StoreKitNativeModule !== undefined;
export const isGooglePlayBuild: boolean =
  VPNNativeModule?.googlePlayDistribution === true || PlayDistributionNativeModule !== undefined;
/** Absent on Android. */
export const appleDistribution: AppleDistribution | undefined = undefined;

/** The only billing country in which a Play build may send its user to the hosted checkout. */
export const CHECKOUT_COUNTRY = 'RU';
const STORE_LIMIT_MS = 10_000;

export async function getPlayBillingCountry(): Promise<string | undefined> {
  try {
    const answer = PlayDistributionNativeModule?.getBillingCountry() ?? Promise.resolve(null);
    // Purchases wait for each other: one that the store never answers would hold up all others.
    return (await withTimeout(answer, STORE_LIMIT_MS, () => null)) || undefined;
  } catch {
    return undefined;
  }
}

/** Asks the store afresh every time: the account's country may change while the application runs. */
export async function canStartYooKassaCheckout(): Promise<boolean> {
  if (isAppStoreBuild) return false;
  return !isGooglePlayBuild || (await getPlayBillingCountry()) === CHECKOUT_COUNTRY;
}

/** Fails for a text that isn't an absolute link. */
export async function canOpenExternalInAppLink(link: string): Promise<boolean> {
  return isCheckoutLink(new URL(link)) ? canStartYooKassaCheckout() : true;
}

const CHECKOUT_PATH = /^(?:\/en)?\/(?:account\/subscription|checkout|pay|offer)(?:\/|$)/i;

function isCheckoutLink({ hostname, pathname }: URL): boolean {
  if (hostname === new URL(APP_CONFIG.websiteUrl).hostname) return CHECKOUT_PATH.test(pathname);
  if (hostname === TELEGRAM_LINK_HOST) {
    return `${pathname}/`.toLowerCase().startsWith(`/${TELEGRAM_BOT_USERNAME.toLowerCase()}/`);
  }
  return hostname === YOOKASSA_DOMAIN || hostname.endsWith(`.${YOOKASSA_DOMAIN}`);
}
