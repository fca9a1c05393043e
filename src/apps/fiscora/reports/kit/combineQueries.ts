import type { QueryState } from '#core/ui/QueryView.tsx'

type DataOf<Queries extends readonly QueryState<unknown>[]> = {
  [I in keyof Queries]: Queries[I] extends QueryState<infer Data> ? Data : never
}

/** Several reads that one report needs: there once all are, failed once one has. */
export function combineQueries<const Queries extends readonly QueryState<unknown>[], Result>(
  queries: Queries,
  combine: (...data: DataOf<Queries>) => Result,
): QueryState<Result> {
  const isComplete = queries.every(({ data }) => data !== undefined)
  return {
    data: isComplete ? combine(...(queries.map(({ data }) => data) as DataOf<Queries>)) : undefined,
    error: queries.find(({ error }) => error)?.error ?? null,
    refetch: () => {
      for (const { error, refetch } of queries) if (error) refetch()
    },
  }
}
