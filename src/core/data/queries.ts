import {
  type Query,
  QueryCache,
  QueryClient,
  type QueryKey,
  queryOptions,
} from '@tanstack/react-query'
import { keepAnswer, keptAnswer } from '#core/live/keptAnswer.ts'
import { supabase, type TableName } from './client.ts'
import { BackendError } from './errors.ts'

/** The page's one cache of what the backend said. */
export const queryClient = new QueryClient({
  queryCache: new QueryCache({
    onError(error) {
      // Asked who this is, the client notices that the session was ended elsewhere, and signs out.
      if (error instanceof BackendError && error.kind === 'unauthorized')
        void supabase.auth.getUser()
    },
  }),
  defaultOptions: {
    queries: {
      staleTime: 30_000,
      // The backend may run on this machine, which needs no network for it: on a train, too.
      networkMode: 'always',
      refetchOnReconnect: true,
      // A refusal stays a refusal; only a lost connection or a busy server is worth another try.
      retry: (count, error) =>
        count < 2 &&
        (!(error instanceof BackendError) ||
          ['network', 'server', 'throttled'].includes(error.kind)),
    },
  },
})

interface TableQuery<T> {
  key: QueryKey
  /** The tables it reads. A write to one of them refreshes it, in whichever app it stands. */
  tables: TableName[]
  read: (signal: AbortSignal) => Promise<T>
  enabled?: boolean
  staleTime?: number
  /** Keeps the last answer on this device, so that the page can start without a connection. */
  isKept?: boolean
}

/** A query's key, its fetcher and the tables it reads, defined together. */
export function tableQuery<T>({ key, tables, read, enabled, staleTime, isKept }: TableQuery<T>) {
  return queryOptions({
    queryKey: key,
    queryFn: ({ signal }) =>
      isKept ? keptAnswer(JSON.stringify(key), () => read(signal)) : read(signal),
    meta: { tables },
    ...(enabled !== undefined && { enabled }),
    ...(staleTime !== undefined && { staleTime }),
    // What served without a connection counts as old.
    ...(isKept && { refetchOnReconnect: 'always' as const }),
  })
}

/** The answer of a kept query, known without asking: on screen as well as on this device. */
export function holdAnswer<T>({ queryKey }: { queryKey: QueryKey }, answer: T): void {
  queryClient.setQueryData(queryKey, answer)
  keepAnswer(JSON.stringify(queryKey), answer)
}

/** Reads again whatever shows rows of these tables. */
export function refreshTables(tables: readonly TableName[]): Promise<void> {
  const predicate = ({ meta }: Pick<Query, 'meta'>) =>
    tables.some((table) => (meta?.tables as TableName[] | undefined)?.includes(table))
  // A first read that is on its way isn't begun anew, though its answer may be older than the change.
  const begun = queryClient
    .getQueryCache()
    .findAll({ predicate, fetchStatus: 'fetching' })
    .filter(({ state }) => state.data === undefined)
  if (begun.length > 0) {
    void Promise.allSettled(begun.map((query) => query.promise)).then(() =>
      queryClient.invalidateQueries({ predicate: (query) => begun.includes(query) }),
    )
  }
  return queryClient.invalidateQueries({ predicate })
}
