import { useQuery } from '@tanstack/react-query'
import { refreshTables } from '#core/data/queries.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { ensureSheetSystemPage, type Workbook, workbooks } from './workbooks.ts'

/** The workspace's workbooks. One that has never held any is filled with the starter workbooks first. */
export function useWorkbooks() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const list = workbooks.useList(workspaceId)
  const mayBeNew = canEdit && list.query.data?.length === 0
  const starters = useQuery({
    queryKey: ['starter workbooks', workspaceId],
    enabled: mayBeNew,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
    queryFn: async () => {
      const isFilled = await ensureSheetSystemPage(workspaceId!, true)
      if (isFilled) await refreshTables(['sheets', 'sheet_databases'])
      return isFilled
    },
  })
  // "None yet" would be gone again a moment later.
  const query =
    mayBeNew && starters.isPending ? { ...list.query, data: undefined, error: null } : list.query
  return { ...list, query, workspaceId, canEdit }
}

/** Workbooks under the labels of their groups, in the order in which these first come. */
export const bySection = (rows: readonly Workbook[]): [section: string, rows: Workbook[]][] => [
  ...Map.groupBy(rows, ({ sidebar_section }) => sidebar_section || 'Workbooks'),
]
