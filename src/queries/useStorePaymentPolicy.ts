import { useQuery } from '@tanstack/react-query';
import {
  CHECKOUT_COUNTRY,
  getPlayBillingCountry,
  isAppStoreBuild,
  isGooglePlayBuild,
  type StorePaymentPolicy,
} from '@/core/paymentPolicy';
import { useAppConfigQuery } from './appConfig';

/** Which way of paying this build may offer its user. */
export function useStorePaymentPolicy(): StorePaymentPolicy {
  // The screens that ask for the policy are those that the service steers: they keep its configuration fresh.
  useAppConfigQuery();
  const { data, isFetching, refetch } = useQuery({
    queryKey: ['play-billing-country'],
    queryFn: async () => {
      const country = await getPlayBillingCountry();
      // What is known stays: a store that is busy for a moment must not close the page on which the user pays.
      if (!country) throw new Error('The store names no billing country');
      return country === CHECKOUT_COUNTRY;
    },
    enabled: isGooglePlayBuild,
    networkMode: 'always',
    retry: false,
    gcTime: 0,
    meta: { persist: false },
  });
  return {
    useStoreKit: isAppStoreBuild,
    checkingCountry: isGooglePlayBuild && isFetching && data === undefined,
    canUseYooKassa: !isAppStoreBuild && (!isGooglePlayBuild || data === true),
    retryCountry: () => void refetch(),
  };
}
