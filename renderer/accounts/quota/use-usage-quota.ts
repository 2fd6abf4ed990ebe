import { useQuery } from '@tanstack/react-query';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import type { UsageQuota } from '#shared/models/usage-quota.ts';

export type UsageQuotaState =
  { status: 'loading' } | { status: 'error' } | { status: 'loaded'; quota: UsageQuota };

/** What is left of the allowance of the account on screen; asked for whenever a screen that shows it opens. */
export function useUsageQuota(enabled = true): UsageQuotaState & { retry: () => void } {
  const accountId = useAccountId();
  const { usage } = useAccountDataApi();
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: ['usage', accountId ?? null],
    queryFn: () => usage.get(),
    enabled,
    // It changes with every request to a model.
    staleTime: 0,
    gcTime: 0,
  });
  const retry = () => void refetch();
  if (!enabled || (isFetching && !data)) return { status: 'loading', retry };
  if (data) return { status: 'loaded', quota: data, retry };
  return { status: isError ? 'error' : 'loading', retry };
}
