import { useEffect } from 'react'
import { refreshTables } from '#core/data/queries.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { fillNewWorkspace, type Workbook, workbooks } from './workbooks.ts'

const asked = new Set<string>()

/** The workspace's workbooks. One that has never held any is filled with the starter workbooks first. */
export function useWorkbooks() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const list = workbooks.useList(workspaceId)
  const isEmpty = list.query.data?.length === 0
  useEffect(() => {
    if (!workspaceId || !canEdit || !isEmpty || asked.has(workspaceId)) return
    asked.add(workspaceId)
    fillNewWorkspace(workspaceId)
      .then((isFilled) => (isFilled ? refreshTables(['sheets', 'sheet_databases']) : undefined))
      .catch((error) => {
        asked.delete(workspaceId)
        console.error('Failed to add the starter workbooks:', error)
      })
  }, [workspaceId, canEdit, isEmpty])
  return { ...list, workspaceId, canEdit }
}

/** Workbooks under the labels of their groups, in the order in which these first come. */
export const bySection = (rows: readonly Workbook[]): [section: string, rows: Workbook[]][] => [
  ...Map.groupBy(rows, ({ sidebar_section }) => sidebar_section || 'Workbooks'),
]
