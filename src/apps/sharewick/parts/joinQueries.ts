import type { QueryState } from '#core/ui/QueryView.tsx'

type DataOf<Queries extends readonly QueryState<unknown>[]> = {
  [position in keyof Queries]: Exclude<Queries[position]['data'], undefined>
}

/** Several queries as one: there is data once each has some, and a failure of any is a failure. */
export const joinQueries = <const Queries extends readonly QueryState<unknown>[]>(
  queries: Queries,
): QueryState<DataOf<Queries>> => ({
  data: queries.every(({ data }) => data !== undefined)
    ? (queries.map(({ data }) => data) as DataOf<Queries>)
    : undefined,
  error: queries.find(({ error }) => error)?.error ?? null,
  refetch: () => Promise.all(queries.map(({ refetch }) => refetch())),
})
