import { type NewRow, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import type { Shareholder } from '../../records/shareholders.ts'

// The lists say once at the end what happened, so these say nothing.

const holders = () => supabase.from('sharewick_shareholders')

export const changedByHolders = [
  'sharewick_shareholders',
  'sharewick_share_classes',
  'sharewick_audit_log',
] as const

export async function createHolder(row: NewRow<'sharewick_shareholders'>): Promise<string> {
  return dataOf(await holders().insert(row).select('id').single())?.id ?? ''
}

const oneRow = (rows: { id: string }[] | null) => {
  if (!rows?.length) throw new BackendError('refused', 'You may not change this, or it is gone')
}

export async function createHolders(rows: NewRow<'sharewick_shareholders'>[]): Promise<void> {
  if (rows.length > 0) dataOf(await holders().insert(rows))
}

export async function updateHolder(
  id: string,
  values: RowChange<'sharewick_shareholders'>,
): Promise<void> {
  oneRow(
    dataOf(
      await holders()
        .update(values as Partial<Shareholder>)
        .eq('id', id)
        .select('id'),
    ),
  )
}

export async function deleteHolder(id: string): Promise<void> {
  oneRow(dataOf(await holders().delete().eq('id', id).select('id')))
}

/** Tells of progress a few times a second: drawing a long list takes longer than writing a row of it. */
export function paced(tell: (done: number) => void): (done: number) => void {
  let last = 0
  return (done) => {
    if (performance.now() - last < 250) return
    last = performance.now()
    tell(done)
  }
}
