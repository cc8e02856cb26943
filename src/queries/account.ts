/*
 * React Query hooks for the account's data: user, subscription, devices, payments, offers and
 * plans. Each hook fetches through the API service under a shared key, and `select` shapes what
 * readers see while the cache keeps the answer as fetched. The three plan hooks read different
 * parts of one cache entry. Failed answers become errors only for plans and payment history;
 * elsewhere an answer without data becomes null or an empty list.
 */
import { useQuery } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';
import { normalizeCurrentPlan } from '@/api/commerceRecords';
import { normalizeSubscription } from '@/core/subscriptionRecord';
import { normalizeUser } from '@/core/userRecord';
import {
  DEVICES_QUERY_KEY,
  GROWTH_OFFERS_QUERY_KEY,
  PAYMENT_HISTORY_QUERY_KEY,
  SUBSCRIPTION_QUERY_KEY,
  TARIFFS_QUERY_KEY,
  USER_QUERY_KEY,
} from './queryClient';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

export function useUserQuery(enabled = true) {
  return useQuery({
    queryKey: USER_QUERY_KEY,
    // React Query treats undefined as a failed query, so missing data has to become null.
    queryFn: async () => (await apiService.getUser()).data ?? null,
    // The stored copy may come from an older version of the application.
    select: normalizeUser,
    enabled,
    staleTime: 5 * MINUTE_MS,
    gcTime: DAY_MS,
  });
}

/**
 * Readers may pass their own `staleTime`: it decides when this reader finds the shared entry too
 * old, without changing it for the others.
 */
export function useSubscriptionQuery(enabled = true, staleTime = HOUR_MS) {
  return useQuery({
    queryKey: SUBSCRIPTION_QUERY_KEY,
    queryFn: async () => (await apiService.getMobileMe()).data?.subscription ?? null,
    select: normalizeSubscription,
    enabled,
    staleTime,
    gcTime: DAY_MS,
  });
}

export function useDevicesQuery(enabled = true) {
  return useQuery({
    queryKey: DEVICES_QUERY_KEY,
    queryFn: async () => (await apiService.getDevices()).data ?? [],
    enabled,
    staleTime: 30_000,
    gcTime: DAY_MS,
  });
}

export function usePaymentHistoryQuery(enabled = true) {
  return useQuery({
    queryKey: PAYMENT_HISTORY_QUERY_KEY,
    queryFn: fetchPaymentHistory,
    enabled,
    staleTime: MINUTE_MS,
    gcTime: DAY_MS,
    retry: false,
  });
}

export function useGrowthOffersQuery(enabled = true) {
  return useQuery({
    queryKey: GROWTH_OFFERS_QUERY_KEY,
    queryFn: async () => (await apiService.getGrowthOffers()).data ?? null,
    enabled,
    staleTime: MINUTE_MS,
    gcTime: DAY_MS,
  });
}

export function useTariffsQuery(enabled = true) {
  return useQuery({ ...plansQuery, enabled, select: selectPlans });
}

export function useFirstMonthOfferQuery(enabled = true) {
  return useQuery({ ...plansQuery, enabled, select: selectFirstMonthOffer });
}

export function useCurrentPaidPlan() {
  return useQuery({ ...plansQuery, select: selectCurrentPlan });
}

export type PlansData = Awaited<ReturnType<typeof fetchPlans>>;

/**
 * Throwing keeps the plans that are already cached, since a failed refetch doesn't replace earlier
 * data. Returning empty defaults here would overwrite them.
 */
export async function fetchPlans() {
  const answer = await apiService.getTariffs();
  if (!answer.success) throw new Error(answer.error || 'Could not load tariffs');
  return {
    currentPlan: answer.currentPlan ?? null,
    plans: answer.data ?? [],
    firstMonthOffer: answer.firstMonthOffer ?? null,
    firstMonthExperiment: answer.firstMonthExperiment ?? null,
  };
}

/** One entry and one request for everything that the plans answer holds. */
const plansQuery = {
  queryKey: TARIFFS_QUERY_KEY,
  queryFn: fetchPlans,
  staleTime: 5 * MINUTE_MS,
  gcTime: 7 * DAY_MS,
  retry: false,
};

/**
 * These selectors live outside the hooks so that their identity is stable; React Query then reruns
 * them only when the data changes, not on each render.
 */
const selectPlans = (data: PlansData) => data.plans;
const selectCurrentPlan = (data: PlansData) => normalizeCurrentPlan(data.currentPlan);
const selectFirstMonthOffer = (data: PlansData) => ({
  offer: data.firstMonthOffer,
  experiment: data.firstMonthExperiment,
});

/**
 * The order of the checks matters: success gives the list, `identity_required` counts as an empty
 * history, and any other failure throws, so the screen can tell "no payments" from "could not
 * load".
 */
async function fetchPaymentHistory() {
  const answer = await apiService.getPaymentHistory();
  if (answer.success) return answer.data ?? [];
  // A guest has paid nothing yet.
  if (answer.errorCode === 'identity_required') return [];
  throw new Error(answer.error || 'Не удалось загрузить историю платежей');
}
