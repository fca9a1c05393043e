import {
  type QueryKey,
  type UseMutationOptions,
  useMutation,
  useQueryClient,
} from '@tanstack/react-query'

type Snapshots = [QueryKey, unknown][]

interface OptimisticListOptions<Item, Input, Result>
  extends Omit<UseMutationOptions<Result, Error, Input, Snapshots>, 'onMutate'> {
  /** Every cached list whose key begins like this shows the change at once. */
  listQueryKey: QueryKey
  applyOptimistic: (list: Item[], input: Input) => Item[]
}

/** A change that its lists show before the backend answers, and take back when it fails. */
export function useOptimisticListMutation<Item, Input, Result = unknown>({
  listQueryKey: queryKey,
  applyOptimistic,
  onError,
  onSettled,
  ...options
}: OptimisticListOptions<Item, Input, Result>) {
  const cache = useQueryClient()
  return useMutation<Result, Error, Input, Snapshots>({
    ...options,
    onMutate: async (input) => {
      // A list that is still being read would bring the old rows back.
      await cache.cancelQueries({ queryKey })
      const before = cache.getQueriesData<Item[]>({ queryKey })
      for (const [key, list] of before) {
        if (list) cache.setQueryData(key, applyOptimistic(list, input))
      }
      return before
    },
    onError: (...failure) => {
      for (const [key, list] of failure[2] ?? []) cache.setQueryData(key, list)
      return onError?.(...failure)
    },
    onSettled: async (...outcome) => {
      void cache.invalidateQueries({ queryKey })
      return onSettled?.(...outcome)
    },
  })
}
