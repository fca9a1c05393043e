import { type FullHistory, readerFigures } from '#lib/marketing/readerFigures.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** So few at a time that nobody else waits. */
const slice = 200
const parts = ['stages', 'months', 'segments', 'grades', 'cohorts', 'tags']

/** Works out anew how every reader of a workspace reads, and what that comes to for the whole list. */
export async function lookAtReaders(host: FunctionHost, p_workspace_id: string): Promise<void> {
  const db = asService(host)
  const opened = dataOf(
    await db
      .from('heraldo_counts')
      .select('campaign_id')
      .eq('workspace_id', p_workspace_id)
      .gt('opened', 0)
      .limit(1),
  )
  const isCounted = opened.length > 0
  let p_after = '00000000-0000-0000-0000-000000000000'
  let histories: FullHistory[]
  do {
    histories = dataOf(
      await db.rpc('heraldo_read_histories', { p_workspace_id, p_after, p_most: slice }),
    )
    const p_rows = histories.map((history) => readerFigures(history, isCounted))
    if (p_rows.length > 0) dataOf(await db.rpc('heraldo_keep_figures', { p_workspace_id, p_rows }))
    p_after = histories.at(-1)?.id ?? p_after
  } while (histories.length === slice)
  for (const p_part of parts)
    dataOf(await db.rpc('heraldo_sum_readers', { p_workspace_id, p_part }))
}
