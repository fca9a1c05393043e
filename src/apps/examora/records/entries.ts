import { keptEntries } from '#core/registers/keptEntries.ts'
import type { Entry } from '#core/registers/register.ts'

/** The small lists of the team: rubrics, letters, hiring plans and reports, each by its kind. */
export const entries = keptEntries('examora_entries', { texts: ['body', 'description'] })

/** One of these lists, for a screen of its own. */
export function entryList<Row extends Entry>(kind: string) {
  const { useList, add, update, remove } = entries.of<Row>(kind)
  const make = (workspaceId: string, values: Omit<Row, 'id'>) =>
    add({ workspace_id: workspaceId, ...values } as never) as Promise<Entry>
  return {
    useList,
    remove,
    add: make,
    /** Changes an entry, or adds one where there is no id yet. */
    save: (workspaceId: string, id: string | undefined, values: Omit<Row, 'id'>) =>
      id ? update({ id, ...values } as never) : make(workspaceId, values),
  }
}
