import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { changesOf } from '#lib/changes.ts'
import { sum } from '#lib/number.ts'
import { addedBefore } from './addedBefore.ts'
import { type AddedShares, askAboutAuthorized } from './askAboutAuthorized.tsx'
import { shownList, useShownList } from './shownList.ts'

export type Shareholder = Row<'sharewick_shareholders'>

const table = defineRecords({
  table: 'sharewick_shareholders',
  key: 'sharewick-shareholders',
  scope: 'company_id',
  order: [['shares', 'desc']],
  messages: {
    added: 'Shareholder added',
    updated: 'Shareholder updated',
    removed: 'Shareholder removed',
    archived: 'Shareholder archived',
    restored: 'Shareholder restored',
  },
  alsoChanges: ['sharewick_audit_log'],
})

const records = {
  ...table,
  list: shownList<Shareholder>({
    key: table.key,
    // Whoever may not read a table hears of no changes in it, but of those in the class that follows.
    tables: ['sharewick_shareholders', 'sharewick_share_classes'],
    read: (p_company_id) =>
      supabase.rpc('sharewick_holders', { p_company_id }).order('shares', { ascending: false }),
  }),
}

/** Whoever adds shares, in whatever way, is asked first when they are more than is authorized. */
export const askAboutNewShares = (companyId: string, added: readonly AddedShares[]) =>
  askAboutAuthorized(companyId, added, async () => {
    const holders = await queryClient.fetchQuery({ ...records.list(companyId), staleTime: 0 })
    return sum(holders.map((holder) => (holder.archived_at ? 0 : holder.shares)))
  })

/** What changing a holding adds to its class: new shares, or all of them where the class is another. */
function addedBy(before: Shareholder, change: Partial<Shareholder>): AddedShares[] {
  const { shares, share_class_id: classId } = { ...before, ...change }
  const grown = { classId, shares: Math.max(0, shares - before.shares) }
  return classId === before.share_class_id
    ? [grown]
    : [grown, { classId, shares: Math.min(shares, before.shares), isMoved: true }]
}

export const shareholderRecords = {
  ...records,
  add: async (row: NewRow<'sharewick_shareholders'>) => {
    const added = { classId: row.share_class_id, shares: row.shares ?? 0 }
    await askAboutNewShares(row.company_id, [added])
    return records.add(row)
  },
  /**
   * Adds what a form holds, or writes what it changed in the holder that it was opened with. A new one has the form's
   * id, so that nobody is added twice whose first reply got lost.
   */
  save: async (
    known: Shareholder | undefined,
    row: NewRow<'sharewick_shareholders'>,
  ): Promise<Shareholder> => {
    const opened =
      known ?? (row.id ? await addedBefore('sharewick_shareholders', row.id) : undefined)
    if (!opened) return shareholderRecords.add(row)
    const changed = changesOf<Shareholder>(opened, row as Partial<Shareholder>)
    if (!changed) return opened
    await askAboutNewShares(opened.company_id, addedBy(opened, changed))
    // A number of shares typed over one that a sale has changed would undo the sale.
    const expected = changed.shares === undefined ? undefined : { shares: opened.shares }
    return records.update({ id: opened.id, ...changed }, expected)
  },
}

const writes = {
  addShareholder: shareholderRecords.add,
  updateShareholder: shareholderRecords.update,
  deleteShareholder: shareholderRecords.remove,
  archiveShareholder: shareholderRecords.archive,
  restoreShareholder: shareholderRecords.restore,
}

export function useShareholders(companyId: string | null | undefined) {
  const { rows: shareholders, ...list } = useShownList(records.list(companyId))
  return { shareholders, ...list, ...writes }
}
