import { audienceTally } from '#lib/marketing/audienceTally.ts'
import { readerFigures } from '#lib/marketing/readerFigures.ts'
import { dayIn } from '#lib/zone.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** So few at a time that nobody else waits. */
const slice = 200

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
  const tally = audienceTally()
  let p_after = '00000000-0000-0000-0000-000000000000'
  for (;;) {
    const readers = dataOf(
      await db.rpc('heraldo_read_histories', { p_workspace_id, p_after, p_most: slice }),
    )
    const p_rows = readers.map((reader) => {
      const figures = readerFigures(reader, isCounted)
      tally.count(reader, figures)
      return figures
    })
    if (p_rows.length > 0) dataOf(await db.rpc('heraldo_keep_figures', { p_workspace_id, p_rows }))
    if (readers.length < slice) break
    p_after = readers.at(-1)!.id
  }
  const [workspace] = dataOf(
    await db.from('workspaces').select('timezone').eq('id', p_workspace_id),
  )
  const p_figures = tally.result(dayIn(workspace?.timezone ?? 'UTC')) as never
  dataOf(await db.rpc('heraldo_keep_audience', { p_workspace_id, p_figures }))
}
