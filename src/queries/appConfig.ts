import { useQuery } from '@tanstack/react-query';
import { apiService } from '@/api/apiService';
import { useForegroundRefetch } from './useForegroundRefetch';

export const APP_CONFIG_QUERY_KEY = ['app-config'] as const;

const REFRESH_MS = 900_000;
const DAY_MS = 86_400_000;

/** What the service steers in the installed application; null while it can't be had. */
export function useAppConfigQuery() {
  const query = useQuery({
    queryKey: APP_CONFIG_QUERY_KEY,
    queryFn: fetchAppConfig,
    staleTime: REFRESH_MS,
    refetchInterval: REFRESH_MS,
    refetchOnReconnect: true,
    refetchOnWindowFocus: true,
    gcTime: DAY_MS,
  });
  const { refetch } = query;
  // Readers share the request that one of them has started.
  useForegroundRefetch(() => refetch({ cancelRefetch: false }));
  return query;
}

/** An old configuration could block the application long after the block was lifted, so a failure replaces it. */
async function fetchAppConfig() {
  const answer = await apiService.getAppConfig();
  return answer.success ? answer.data : null;
}
