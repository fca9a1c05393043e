import { audienceTally, type BegunTally } from '#lib/marketing/audienceTally.ts'
import { readerFigures } from '#lib/marketing/readerFigures.ts'
import { readObject, readText } from '#lib/read.ts'
import { dayIn } from '#lib/zone.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** So few at a time that nobody else waits. */
const slice = 200
const nobody = '00000000-0000-0000-0000-000000000000'

/**
 * Works out anew how every reader of a workspace reads, and what that comes to for the whole list. Gives where to go on
 * after so many readers: mail and other work wait for this to end.
 */
export async function lookAtReaders(
  host: FunctionHost,
  payload: unknown,
  most = 4000,
): Promise<object | undefined> {
  const db = asService(host)
  const begun = readObject(payload)
  const p_workspace_id = readText(begun.workspace_id, '')
  const opened = dataOf(
    await db
      .from('heraldo_counts')
      .select('campaign_id')
      .eq('workspace_id', p_workspace_id)
      .gt('opened', 0)
      .limit(1),
  )
  const isCounted = opened.length > 0
  const tally = audienceTally(undefined, begun.tally as BegunTally | undefined)
  let p_after = readText(begun.after, nobody)
  for (let seen = 0; ; seen += slice) {
    if (seen >= most) {
      return { workspace_id: p_workspace_id, after: p_after, tally: tally.putAway() }
    }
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
  return undefined
}
