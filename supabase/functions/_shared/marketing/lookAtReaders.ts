import { type FullHistory, readerFigures } from '#lib/marketing/readerFigures.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** So few at a time that nobody else waits. */
const slice = 100
const parts = ['stages', 'months', 'segments', 'grades', 'tags']

interface Cohort {
  month: string
  members: number
  /** How many of them read something in a month. */
  active: Record<string, number>
}

/**
 * Works out anew how every reader of a workspace reads, and what that comes to for the whole list. Gives where to go on
 * when the time is up: other work waits for this to end.
 */
export async function lookAtReaders(
  host: FunctionHost,
  payload: unknown,
  time = 20_000,
): Promise<object | undefined> {
  const end = Date.now() + time
  const begun = readObject(payload)
  const p_workspace_id = readText(begun.workspace_id, '')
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
  const cohorts = new Map(
    readList(begun.cohorts).map((cohort) => [(cohort as Cohort).month, cohort as Cohort]),
  )
  let p_after = readText(begun.after, '00000000-0000-0000-0000-000000000000')
  for (;;) {
    const histories: (FullHistory & { joined: string })[] = dataOf(
      await db.rpc('heraldo_read_histories', { p_workspace_id, p_after, p_most: slice }),
    )
    for (const { joined, months } of histories) {
      const cohort = cohorts.get(joined) ?? { month: joined, members: 0, active: {} }
      cohorts.set(joined, cohort)
      cohort.members += 1
      for (const month of months) cohort.active[month] = (cohort.active[month] ?? 0) + 1
    }
    const p_rows = histories.map((history) => readerFigures(history, isCounted))
    if (p_rows.length > 0) dataOf(await db.rpc('heraldo_keep_figures', { p_workspace_id, p_rows }))
    if (histories.length < slice) break
    p_after = histories.at(-1)?.id ?? p_after
    if (Date.now() >= end) {
      return { workspace_id: p_workspace_id, after: p_after, cohorts: [...cohorts.values()] }
    }
  }

  const latest = [...cohorts.values()].sort((a, b) => a.month.localeCompare(b.month)).slice(-12)
  const counted = { p_workspace_id, p_part: 'cohorts', p_counted: latest as never }
  dataOf(await db.rpc('heraldo_sum_readers', counted))
  for (const p_part of parts)
    dataOf(await db.rpc('heraldo_sum_readers', { p_workspace_id, p_part }))
  return undefined
}
