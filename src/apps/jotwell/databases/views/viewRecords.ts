import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { type DatabaseView, newView, readView, storedSettings } from './databaseView.ts'

/** A table's views in the order of their tabs. Nothing is stored until somebody changes the first. */
export const databaseViews = (databaseId: string) =>
  tableQuery<DatabaseView[]>({
    key: ['database-views', databaseId],
    isKept: true,
    tables: ['database_views'],
    read: async (signal) => {
      const stored = dataOf(
        await supabase
          .from('database_views')
          .select()
          .eq('database_id', databaseId)
          .order('position')
          .order('created_at')
          .order('id')
          .abortSignal(signal),
      )
      return (stored ?? []).map(readView)
    },
  })

/** Its id is the table's own, so that two windows can't both begin one. */
export const firstView = (databaseId: string) => newView(databaseId, 'table', 'Table')

type Row = { database_id: string }

const rowOf = (databaseId: string, view: DatabaseView, position: number) =>
  ({ ...storedSettings(view), id: view.id, database_id: databaseId, position }) as Row

const change = (
  databaseId: string,
  failure: string,
  run: () => Promise<unknown>,
  update: (views: DatabaseView[]) => DatabaseView[],
) =>
  write({
    run,
    changes: ['database_views'],
    failure,
    expect: {
      key: databaseViews(databaseId).queryKey,
      update: (views) => update((views as DatabaseView[] | undefined) ?? []),
    },
  })

/** Stores the tabs as they stand: the ones that are new, and the place of each. */
export function storeViews(
  databaseId: string,
  views: readonly DatabaseView[],
  isNew: (view: DatabaseView) => boolean,
  failure: string,
) {
  const run = async () => {
    const added = views.flatMap((view, index) =>
      isNew(view) ? rowOf(databaseId, view, index) : [],
    )
    if (added.length > 0) {
      // The table's first view may have been begun by another window meanwhile.
      const settled = { onConflict: 'id', ignoreDuplicates: true }
      dataOf(await supabase.from('database_views').upsert(added, settled))
    }
    const p_ids = views.map(({ id }) => id)
    await callDatabase('order_database_views', { p_database_id: databaseId, p_ids })
  }
  return change(databaseId, failure, run, () => [...views])
}

export const deleteView = (databaseId: string, id: string) =>
  change(
    databaseId,
    'The view could not be deleted',
    async () =>
      dataOf(await supabase.from('database_views').delete().eq('id', id).select('id').single()),
    (views) => views.filter((view) => view.id !== id),
  )

/** Stores some settings of a view, and answers with all of it. */
export async function saveSettings(
  databaseId: string,
  id: string,
  settings: Partial<DatabaseView>,
): Promise<DatabaseView> {
  const row = { ...storedSettings(settings), id, database_id: databaseId } as Row
  // The table's first view may not be stored yet; any other one that is missing was deleted.
  const table = supabase.from('database_views')
  const sent =
    id === databaseId ? table.upsert(row) : table.update(storedSettings(settings)).eq('id', id)
  return readView(dataOf(await sent.select().single())!)
}
