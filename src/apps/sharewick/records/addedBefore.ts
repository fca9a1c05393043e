import type { SupabaseClient } from '@supabase/supabase-js'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'

/**
 * The record that a form has added under its own id although the reply got lost. Pressing again changes it to what is
 * typed by now, and adds no second one.
 */
export async function addedBefore<T extends TableName>(
  table: T,
  id: string,
): Promise<Row<T> | undefined> {
  // The library can't type a table that is itself a type parameter.
  const rows = (supabase as unknown as SupabaseClient).from(table)
  return (dataOf(await rows.select().eq('id', id).maybeSingle()) as Row<T> | null) ?? undefined
}
