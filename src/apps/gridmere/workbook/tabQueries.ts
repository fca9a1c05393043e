import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { columnsKey } from '#core/live/storeCells.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'

/** A tab's columns as they are stored, in their order. */
export const sheetProperties = (databaseId: string | undefined) =>
  tableQuery<readonly PropertyRecord[]>({
    key: columnsKey(databaseId),
    tables: ['database_properties'],
    enabled: Boolean(databaseId),
    isKept: true,
    read: async (signal) => {
      const found = await supabase
        .from('database_properties')
        .select()
        .eq('database_id', databaseId!)
        .order('position')
        .order('id')
        .abortSignal(signal)
      return dataOf(found) ?? []
    },
  })
