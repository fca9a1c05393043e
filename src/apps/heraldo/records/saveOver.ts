import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'

/** Records that several people write at length, whose `updated_at` moves with each save alone. */
type Written =
  | 'heraldo_automations'
  | 'heraldo_campaigns'
  | 'heraldo_forms'
  | 'heraldo_landing_pages'
  | 'heraldo_reports'

/** Saves what somebody wrote over what stands there now, since colleagues may have saved theirs before. */
export async function saveOver<T extends Written>(
  table: T,
  id: string,
  changeOf: (now: Row<T>) => RowChange<T>,
): Promise<Row<T>> {
  const rows = () => supabase.from(table as 'heraldo_campaigns')
  // Another save may come between reading and writing; then it is read again.
  for (let tries = 0; tries < 3; tries += 1) {
    const now = dataOf(await rows().select().eq('id', id).single()) as Row<T>
    const change = changeOf(now) as RowChange<'heraldo_campaigns'>
    const { updated_at } = now
    const saved = dataOf(await rows().update(change).match({ id, updated_at }).select())
    if (saved?.[0]) return saved[0] as Row<T>
  }
  throw new BackendError('refused', 'This wasn’t saved. You may not have the right to change it.')
}
