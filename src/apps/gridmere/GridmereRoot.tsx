import { Grid3x3, Table2 } from 'lucide-react'
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import type { ViewGroup } from '#core/frame/appViews.ts'
import { sendKeptCells } from '#core/live/sendKeptCells.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { SheetList } from './workbook/SheetList.tsx'
import { WorkbookTree } from './workbook/WorkbookTree.tsx'

const views: ViewGroup[] = [
  {
    views: [
      { key: 'workbooks', label: 'Workbooks', icon: Grid3x3, screen: SheetList },
      {
        key: 'workbook',
        label: 'Workbook',
        icon: Table2,
        screen: lazyView(() => import('./workbook/WorkbookPage.tsx')),
        isFull: true,
        ownsTitle: true,
        isUnlisted: true,
        isForRecords: true,
      },
    ],
  },
]

/** The spreadsheet app. A workbook's address ends with its id; any part of the suite can ask for one. */
export default function GridmereRoot() {
  const { currentWorkspace } = useWorkspace()
  const navigate = useNavigate()
  const userId = useAuth().user?.id
  useEffect(() => {
    if (userId) sendKeptCells(userId)
  }, [userId])
  useLiveRows(['sheets'], 'workspace_id', currentWorkspace?.id)
  useEffect(() => {
    const open = (event: Event) => {
      const { sheetId } = (event as CustomEvent<{ sheetId?: string }>).detail ?? {}
      if (sheetId) void navigate(`/gridmere/${sheetId}`)
    }
    window.addEventListener('gridmere-open-sheet', open)
    return () => window.removeEventListener('gridmere-open-sheet', open)
  }, [navigate])
  return <AppFrame app="gridmere" groups={views} tree={<WorkbookTree />} />
}
