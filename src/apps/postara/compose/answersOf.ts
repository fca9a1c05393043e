import { queryClient } from '#core/data/queries.ts'
import { threadQuery } from '../records/threads.ts'

/** The letters that left from a thread, as this window knows it or, asked anew, as it stands now. */
export async function answersOf(threadId: string | undefined, isNew = false): Promise<string[]> {
  if (!threadId) return []
  const query = threadQuery(threadId)
  const thread = isNew
    ? await queryClient.fetchQuery({ ...query, staleTime: 0 })
    : queryClient.getQueryData(query.queryKey)
  return (thread?.messages ?? []).filter(({ is_sent }) => is_sent).map(({ id }) => id)
}
