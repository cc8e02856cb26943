import { useQuery } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';

/** Never kept: it carries the receipt, and says what the service is doing right now. */
export function useAccountDeletionQuery(userId: string | number | undefined, epoch: number) {
  return useQuery({
    queryKey: ['account-deletion', userId, epoch],
    queryFn: async () => {
      const answer = await apiService.accountDeletion();
      if (!answer.success || !answer.data) throw new Error('Account deletion is unavailable');
      return answer.data;
    },
    enabled: userId !== undefined,
    staleTime: 0,
    gcTime: 0,
    retry: false,
    meta: { persist: false },
  });
}
