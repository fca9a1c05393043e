/*
 * Holds which table or dashboard of a workbook is open and carries out the tab bar's actions
 * through operations that the caller hands in. The actions are made once and read the operations,
 * the tables and the open tab from a ref that each render renews, so after a wait they see the
 * present state. Adding and removing follow one path: await the operation, then open what it made
 * or, after a removal, a table that is left.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { freeName } from '#lib/text.ts'
import { seedShowcaseTabs } from './starters/showcase.ts'
import { seedStartupShowcase } from './starters/startups.ts'
import type { Dashboard, TabDefinition, WorkbookTab } from './workbooks.ts'

export type TabKind = 'table' | 'dashboard'

/**
 * The optional operations may be left out; adding, removing or renaming a table then does nothing.
 */
interface TabOperations {
  sheetDatabases: readonly WorkbookTab[]
  /** By name, or with all that it shall hold. */
  createDatabaseTab?: (tab: string | TabDefinition) => Promise<WorkbookTab | undefined>
  removeDatabaseTab?: (tabId: string) => Promise<unknown>
  updateTab?: (change: { tabId: string; updates: { tab_name: string } }) => Promise<unknown>
  createDashboard: (values: { name: string; layout: object }) => Promise<Dashboard | undefined>
  updateDashboard: (change: {
    dashboardId: string
    name?: string
    layout?: { widgets: readonly unknown[] }
    /** The widgets that the layout was made from: what others changed meanwhile stays. */
    before?: readonly unknown[]
  }) => Promise<unknown>
  deleteDashboard: (dashboardId: string) => Promise<unknown>
}

/** What a new dashboard holds: one sample chart, or nothing. */
const layoutOf = (template: string) => ({
  widgets:
    template === 'starter'
      ? [
          {
            id: crypto.randomUUID(),
            type: 'chart',
            title: 'Sample Chart',
            grid: { x: 0, y: 0, w: 6, h: 3 },
            config: {
              type: 'bar',
              xAxis: { propertyId: '' },
              yAxis: { propertyId: '', aggregation: 'count' },
              showLegend: true,
              legendPosition: 'bottom',
              showGrid: true,
              showLabels: false,
              colorScheme: 'default',
            },
          },
        ]
      : [],
})

export interface OpenTab {
  id: string | null
  type: TabKind
}

/** Which tab of a workbook is open, at first the one given, and what the tab bar does. */
export function useWorkbookTabs(operations: TabOperations, begun?: OpenTab) {
  const { sheetDatabases } = operations
  const [open, setOpen] = useState<OpenTab>(begun ?? { id: null, type: 'table' })
  const first = sheetDatabases[0]?.id
  useEffect(() => {
    // Opens the first table once the list has come, but only while no id is set, so that a tab
    // given at the start or a dashboard is not replaced.
    if (open.id === null && open.type === 'table' && first) setOpen({ id: first, type: 'table' })
  }, [open, first])
  const latest = useRef({ ...operations, open })
  latest.current = { ...operations, open }

  const actions = useMemo(() => {
    const openTable = (id: string | null) => setOpen({ id, type: 'table' })
    return {
      handleTabChange: (id: string, type: TabKind) => setOpen({ id, type }),
      async handleAddTable() {
        const names = latest.current.sheetDatabases.map(({ tab_name }) => tab_name)
        // The names are read at the moment of the call, not at the first render. Without a tab in
        // return, the open one stays.
        const tab = await latest.current.createDatabaseTab?.(freeName('Table', names))
        if (tab) openTable(tab.id)
      },
      async handleRemoveTab(tabId: string) {
        const { removeDatabaseTab } = latest.current
        if (!removeDatabaseTab) return
        await removeDatabaseTab(tabId)
        const { open: now, sheetDatabases: tabs } = latest.current
        // Only the loss of the open tab moves the user, judged after the wait because they may
        // have switched meanwhile. The list can still hold the removed tab, so it is passed over:
        // of a, b, c, removing an open a opens b, and removing an open c opens a. With none left
        // the id is null.
        if (now.id === tabId) openTable(tabs.find(({ id }) => id !== tabId)?.id ?? null)
      },
      handleRenameTab: (tabId: string, tab_name: string) =>
        latest.current.updateTab?.({ tabId, updates: { tab_name } }),
      async handleAddShowcase(kind: 'features' | 'startups' = 'features') {
        const { createDatabaseTab } = latest.current
        const seed = kind === 'startups' ? seedStartupShowcase : seedShowcaseTabs
        const id = createDatabaseTab && (await seed(createDatabaseTab))
        if (!id) return
        // Both refetches are awaited before the tab opens. With a list that lacks the new id,
        // `activeTab` would fall back to the first table.
        await queryClient.invalidateQueries({ queryKey: ['sheet'] })
        await queryClient.invalidateQueries({ queryKey: ['sheet-databases'] })
        openTable(id)
      },
      async handleCreateDashboard(name: string, template: string) {
        const made = await latest.current.createDashboard({ name, layout: layoutOf(template) })
        if (made) setOpen({ id: made.id, type: 'dashboard' })
      },
      async handleRemoveDashboard(dashboardId: string) {
        await latest.current.deleteDashboard(dashboardId)
        openTable(latest.current.sheetDatabases[0]?.id ?? null)
      },
      handleRenameDashboard: (dashboardId: string, name: string) =>
        latest.current.updateDashboard({ dashboardId, name }),
      async handleDashboardLayoutUpdate(
        widgets: readonly unknown[],
        dashboardId?: string,
        before?: readonly unknown[],
      ): Promise<unknown> {
        // Without a dashboard there is nothing to save to, and no request is made.
        if (!dashboardId) return undefined
        try {
          const layout = { widgets }
          return await latest.current.updateDashboard({
            dashboardId,
            layout,
            ...(before && { before }),
          })
        } catch (error) {
          // A failed save is logged and ends in undefined, unlike a failed rename, whose rejection
          // reaches the caller.
          console.error('Failed to save dashboard layout:', error)
          return undefined
        }
      },
    }
  }, [])

  // While a dashboard is open, no table has its id and `activeTab` is the first table;
  // `activeTabType` tells which of the two to show. `activeTab` is undefined only when there are
  // no tables.
  return useMemo(
    () => ({
      activeTabId: open.id,
      activeTabType: open.type,
      activeTab: sheetDatabases.find(({ id }) => id === open.id) ?? sheetDatabases[0],
      ...actions,
    }),
    [open, sheetDatabases, actions],
  )
}

export type WorkbookTabs = ReturnType<typeof useWorkbookTabs>
