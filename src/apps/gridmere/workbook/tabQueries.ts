import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { sheetTable } from './sheetTable.ts'

/** A tab's columns, in their order. */
export const sheetProperties = (databaseId: string | undefined) =>
  tableQuery<readonly PropertyRecord[]>({
    key: ['gridmere-properties', databaseId ?? null],
    tables: ['database_properties'],
    enabled: Boolean(databaseId),
    read: (signal) =>
      sheetTable(databaseId!).readColumns(async () => {
        const found = await supabase
          .from('database_properties')
          .select()
          .eq('database_id', databaseId!)
          .order('position')
          .order('id')
          .abortSignal(signal)
        return dataOf(found) ?? []
      }),
  })

/** A tab's rows as they are stored, in their order. Changes come in one by one, so it is read once. */
export const sheetRows = (databaseId: string | undefined) => ({
  ...tableQuery<readonly RowRecord[]>({
    key: ['gridmere-rows', databaseId ?? null],
    // Not refreshed by other apps' writes: `sheetTable` hears of every changed row.
    tables: [],
    enabled: Boolean(databaseId),
    staleTime: Number.POSITIVE_INFINITY,
    read: (signal) => sheetTable(databaseId!).readRows(signal),
  }),
  // Looking through 100,000 rows for the one that changed takes longer than all else together.
  structuralSharing: false,
})

/** The rows that are seen first, for the moment until all of a long tab are there. */
export const firstSheetRows = (databaseId: string, enabled: boolean) => ({
  ...tableQuery<readonly RowRecord[]>({
    key: ['gridmere-first-rows', databaseId],
    tables: [],
    enabled,
    read: (signal) => sheetTable(databaseId).readFirstRows(signal),
  }),
  structuralSharing: false,
})
