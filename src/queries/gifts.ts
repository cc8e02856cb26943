import { useQuery } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';

/** Begins the keys of everything about gifts. */
export const GIFTS_QUERY_KEY = ['gifts'] as const;
export const GIFT_CATALOG_QUERY_KEY = ['gifts', 'catalog'] as const;
export const MY_GIFTS_QUERY_KEY = ['gifts', 'mine'] as const;
export const giftOrderQueryKey = (orderId: string) => ['gifts', 'order', orderId] as const;

const MAX_RETRIES = 2;

export class GiftCatalogError extends Error {
  constructor(
    text: string | undefined,
    readonly code: string | undefined,
  ) {
    super(text || 'gift catalog unavailable');
  }

  /** Only a saved account may send gifts; asking again changes nothing. */
  static needsIdentity(error: Error | null): boolean {
    return error instanceof GiftCatalogError && error.code === 'identity_required';
  }
}

export function useGiftCatalogQuery(enabled = true) {
  return useQuery({
    queryKey: GIFT_CATALOG_QUERY_KEY,
    queryFn: async () => {
      const answer = await apiService.getGiftCatalog();
      if (!answer.success) throw new GiftCatalogError(answer.error, answer.errorCode);
      return answer.data;
    },
    enabled,
    staleTime: 600_000,
    retry: (failures, error) => failures < MAX_RETRIES && !GiftCatalogError.needsIdentity(error),
  });
}

export function useMyGiftsQuery(enabled = true) {
  return useQuery({
    queryKey: MY_GIFTS_QUERY_KEY,
    queryFn: async () => {
      const answer = await apiService.getMyGiftOrders();
      if (!answer.success) throw new Error(answer.error || 'gift orders unavailable');
      return answer.data;
    },
    enabled,
    staleTime: 30_000,
  });
}

const PENDING_PERIOD_MS = 6000;

/** One gift that the account bought. `isWaiting` asks again and again until it has been paid. */
export function useGiftOrderQuery(orderId: string, isWaiting: boolean) {
  return useQuery({
    queryKey: giftOrderQueryKey(orderId),
    queryFn: async () => {
      const answer = await apiService.getGiftOrder(orderId);
      if (!answer.success) throw new Error(answer.error || 'gift unavailable');
      return answer.data;
    },
    staleTime: 5000,
    retry: false,
    refetchInterval: ({ state }) =>
      isWaiting && state.data?.status === 'pending' ? PENDING_PERIOD_MS : false,
    // A refetch that fails takes the code off the screen, perhaps while somebody copies it.
    refetchOnReconnect: false,
    refetchOnWindowFocus: false,
  });
}
