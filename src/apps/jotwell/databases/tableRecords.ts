import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

export type DatabaseRecord = Row<'databases'>
export type PropertyRecord = Row<'database_properties'>
export type RowRecord = Row<'database_rows'>

export interface TableHead {
  /** Null where it was deleted, or lies on someone's private page. */
  database: DatabaseRecord | null
  properties: PropertyRecord[]
}

/** A table's name and columns. */
export const tableHead = (databaseId: string) =>
  tableQuery<TableHead>({
    key: ['inline-database', databaseId],
    isKept: true,
    tables: ['databases', 'database_properties'],
    read: async (signal) => {
      const [database, properties] = await Promise.all([
        supabase.from('databases').select().eq('id', databaseId).abortSignal(signal).maybeSingle(),
        supabase
          .from('database_properties')
          .select()
          .eq('database_id', databaseId)
          .order('position')
          .order('id')
          .abortSignal(signal),
      ])
      return { database: dataOf(database), properties: dataOf(properties) ?? [] }
    },
  })
