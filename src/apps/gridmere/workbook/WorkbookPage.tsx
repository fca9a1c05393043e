import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useUndoHistory } from '#core/live/useUndoHistory.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { changedWidgets } from './dashboardChanges.ts'
import { SheetEmptyState } from './SheetEmptyState.tsx'
import { SheetLoadingOverlay } from './SheetLoadingOverlay.tsx'
import { SheetTab } from './SheetTab.tsx'
import type { ChangeKind } from './sheetHistory.ts'
import { sheetParts } from './sheetParts.ts'
import { TabBar } from './TabBar.tsx'
import { useWorkbooks } from './useWorkbooks.ts'
import { type OpenTab, useWorkbookTabs } from './useWorkbookTabs.ts'
import { addTab, blankTab, dashboards, type Workbook, workbookTabs } from './workbooks.ts'

const workspaceOf = (sheetId: string) =>
  tableQuery({
    key: ['workspace-of-sheet', sheetId],
    tables: [],
    read: async () => {
      const found = supabase.from('sheets').select('workspace_id').eq('id', sheetId).maybeSingle()
      return dataOf(await found)?.workspace_id ?? ''
    },
  })

/** The open workbook: its tabs, and the one in front. */
export default function WorkbookPage() {
  const { detail } = useFrame()
  const [sheetId = '', ...tab] = detail.split('/')
  const { rows, query, canEdit } = useWorkbooks()
  const sheet = rows.find(({ id }) => id === sheetId)
  // A colleague's link may lead into another workspace than the one that was open last.
  const place = useQuery({ ...workspaceOf(sheetId), enabled: query.data !== undefined && !sheet })
  const isHere = useWorkspaceOf(place.data)
  if (sheet)
    return <OpenWorkbook key={sheet.id} sheet={sheet} begun={tabAt(tab)} canEdit={canEdit} />
  if (query.error) {
    return <LoadFailure error={query.error} onRetry={query.refetch} className="m-auto" />
  }
  if (!query.data || place.isLoading || !isHere) return <SheetLoadingOverlay visible />
  return (
    <LoadFailure
      title="This workbook isn’t here."
      error={new Error('It was deleted, or it belongs to another workspace.')}
      onRetry={query.refetch}
      className="m-auto"
    />
  )
}

/** The tab that an address names after its workbook. */
function tabAt([first, second]: readonly string[]): OpenTab | undefined {
  if (first === 'dashboard') return second ? { id: second, type: 'dashboard' } : undefined
  return first ? { id: first, type: 'table' } : undefined
}

interface OpenWorkbookProps {
  sheet: Workbook
  begun: OpenTab | undefined
  canEdit: boolean
}

function OpenWorkbook({ sheet, begun, canEdit }: OpenWorkbookProps) {
  const tabs = workbookTabs.useList(sheet.id)
  const boards = dashboards.useList(sheet.id)
  const history = useUndoHistory<ChangeKind>()
  const { clearHistory } = history
  const [createDashboard, setCreateDashboard] = useState(false)

  const operations = useMemo(() => {
    const changes = ['sheet_databases'] as const
    return {
      createDatabaseTab: (tab: string | ReturnType<typeof blankTab>) =>
        write({
          run: () => addTab(sheet.id, typeof tab === 'string' ? blankTab(tab) : tab),
          changes,
          failure: 'Failed to add table',
        }),
      async removeDatabaseTab(tabId: string) {
        await workbookTabs.remove(tabId)
        // Steps in a table that is gone could never be taken back.
        clearHistory()
      },
      updateTab: ({ tabId, updates }: { tabId: string; updates: { tab_name: string } }) =>
        workbookTabs.update({ id: tabId, ...updates }),
      createDashboard: (values: { name: string; layout: object }) =>
        dashboards.add({ sheet_id: sheet.id, ...values } as never),
      updateDashboard: ({
        dashboardId,
        before,
        ...changed
      }: {
        dashboardId: string
        name?: string
        layout?: { widgets: readonly unknown[] }
        before?: readonly unknown[]
      }): Promise<unknown> =>
        changed.layout && before
          ? write({
              run: () =>
                callDatabase('change_dashboard_widgets', {
                  p_dashboard_id: dashboardId,
                  p_widgets: changedWidgets(before, changed.layout!.widgets) as never,
                }),
              changes: ['gridmere_dashboards'],
              failure: false,
            })
          : dashboards.update({ id: dashboardId, ...changed } as never),
      deleteDashboard: (id: string) => dashboards.remove(id),
    }
  }, [sheet.id, clearHistory])
  const controller = useWorkbookTabs({ sheetDatabases: tabs.rows, ...operations }, begun)
  const { activeTab, activeTabId, activeTabType, handleTabChange } = controller
  const board =
    activeTabType === 'dashboard' ? boards.rows.find(({ id }) => id === activeTabId) : undefined
  // The address keeps the tab, for a reload and for another window.
  const navigate = useNavigate()
  const isBare = useFrame().detail === sheet.id
  const tabId = activeTabType === 'dashboard' ? activeTabId : activeTab?.id
  const place = activeTabType === 'dashboard' ? `dashboard/${tabId}` : tabId
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link to the workbook alone names no tab.
  useEffect(() => {
    if (place) void navigate(`/gridmere/${sheet.id}/${place}`, { replace: true })
  }, [navigate, sheet.id, place, isBare])
  // Someone else may delete the dashboard in front. One that was just made isn't listed yet.
  const known = useRef(begun?.id)
  if (board) known.current = board.id
  const isGone =
    activeTabType === 'dashboard' &&
    activeTabId === known.current &&
    boards.query.data !== undefined &&
    !board
  const first = tabs.rows[0]?.id
  useEffect(() => {
    if (isGone && first) handleTabChange(first, 'table')
  }, [isGone, first, handleTabChange])

  if (tabs.query.error && !tabs.query.data) {
    return <LoadFailure error={tabs.query.error} onRetry={tabs.query.refetch} className="m-auto" />
  }
  const bar = (
    <TabBar
      tabs={tabs.rows}
      dashboards={boards.rows}
      controller={controller}
      canEdit={canEdit}
      onAddDashboard={sheetParts.CreateDashboard && (() => setCreateDashboard(true))}
    />
  )
  const { Dashboard, CreateDashboard } = sheetParts
  return (
    <div className="relative flex min-h-0 flex-1 flex-col bg-card">
      {board && Dashboard && (
        <Dashboard
          key={board.id}
          dashboard={board}
          canEdit={canEdit}
          onUpdateLayout={(widgets, before) =>
            controller.handleDashboardLayoutUpdate(widgets, board.id, before)
          }
          onOpenTable={(databaseId) => {
            const tab = tabs.rows.find(({ database_id }) => database_id === databaseId)
            if (tab) controller.handleTabChange(tab.id, 'table')
          }}
          onRename={(name) => controller.handleRenameDashboard(board.id, name)}
          onDelete={() => controller.handleRemoveDashboard(board.id)}
        />
      )}
      {!board && activeTab && (
        <SheetTab
          key={activeTab.id}
          sheet={sheet}
          tab={activeTab}
          history={history}
          canEdit={canEdit}
          onRename={(name) => controller.handleRenameTab(activeTab.id, name)}
          onOpen={() => controller.handleTabChange(activeTab.id, 'table')}
        />
      )}
      {!board && !activeTab && tabs.query.data && (
        <SheetEmptyState
          canEdit={canEdit}
          onAddTable={controller.handleAddTable}
          onAddShowcase={controller.handleAddShowcase}
        />
      )}
      {bar}
      <SheetLoadingOverlay visible={!tabs.query.data} />
      {createDashboard && CreateDashboard && (
        <CreateDashboard
          onCreate={controller.handleCreateDashboard}
          onClose={() => setCreateDashboard(false)}
        />
      )}
    </div>
  )
}
