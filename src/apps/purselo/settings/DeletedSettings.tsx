/*
 * Shows what was deleted and lets editors bring it back. A deleted row stays in its list with a
 * time in `deleted_at`, so restoring means setting that to null, after which the filter drops it
 * from here.
 */
import { DeletedRecords } from '#core/live/DeletedRecords.tsx'
import type { KeptRow } from '#core/live/keptChange.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { companyRows, dealRows, personRows } from '../records/rows.ts'

type Hidden = KeptRow & { deleted_at: string | null }

/** The latest of a kind that somebody deleted, with the way back. */
function useDeleted<Row extends Hidden>(kind: string, list: KeptListKind<Row>) {
  const { workspaceId = '' } = useDealFlowState()
  const { rows, change } = useKeptList(list, workspaceId)
  // The filter makes a new array, so sorting leaves the shared rows alone. The cut comes after the
  // sort, to keep the newest 100.
  return rows
    .filter(({ deleted_at }) => deleted_at)
    .sort((a, b) => Date.parse(b.deleted_at!) - Date.parse(a.deleted_at!))
    .slice(0, 100)
    .map((row) => ({
      id: row.id,
      name: list.nameOf(row) ?? '',
      kind,
      restore: () => void change({ changed: new Map([[row.id, { deleted_at: null }]]) }),
    }))
}

/** Deals, companies and people that can still come back. */
export default function DeletedSettings() {
  const { canEdit } = useDealFlowState()
  // Hooks must run in the same order on each render, so all three are called before any return.
  const records = [
    ...useDeleted('Deal', dealRows),
    ...useDeleted('Company', companyRows),
    ...useDeleted('Person', personRows),
  ]
  if (canEdit && records.length > 0) return <DeletedRecords records={records} />
  return (
    <p className="text-muted-foreground">
      {canEdit
        ? 'Nothing was deleted in the last 30 days.'
        : 'Editors can bring back here what was deleted in the last 30 days.'}
    </p>
  )
}
