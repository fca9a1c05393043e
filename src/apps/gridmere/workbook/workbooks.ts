import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Cells } from '#lib/databases/model.ts'
import { type NewProperty, packChange } from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import { starterSheets } from './starters/starterSheets.ts'
import type { ViewConfig } from './useSheetViews.ts'

export type Workbook = Row<'sheets'>
export type WorkbookTab = Row<'sheet_databases'>
export type Dashboard = Row<'gridmere_dashboards'>

export const workbooks = defineRecords({
  table: 'sheets',
  key: 'sheet',
  isKept: true,
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  alsoChanges: ['sheet_databases'],
})

/** A workbook's tables, in the order of their tabs. */
export const workbookTabs = defineRecords({
  table: 'sheet_databases',
  key: 'sheet-databases',
  isKept: true,
  scope: 'sheet_id',
  order: [['position', 'asc']],
})

export const dashboards = defineRecords({
  table: 'gridmere_dashboards',
  key: 'gridmere-dashboards',
  isKept: true,
  scope: 'sheet_id',
  order: [['created_at', 'asc']],
})

/** A column by its name, as definitions write it; the ids come when it is stored. */
export interface ColumnDefinition {
  name: string
  type: string
  is_title?: boolean
  options?: Cells
}

export interface TabDefinition {
  name: string
  properties: readonly ColumnDefinition[]
  /** The rows' cells by column id, given the ids by column name. */
  buildRows: (ids: ReadonlyMap<string, string>) => readonly Cells[]
  buildViews: (ids: ReadonlyMap<string, string>) => readonly { name: string; config: ViewConfig }[]
}

export interface StarterSheet {
  name: string
  icon: string
  sidebarSection: string
  tabs: readonly TabDefinition[]
}

/** What a new table begins with. */
export const blankTab = (name: string): TabDefinition => ({
  name,
  properties: [
    { name: 'Name', type: 'text', is_title: true },
    { name: 'Notes', type: 'text' },
    { name: 'Amount', type: 'number' },
  ],
  buildRows: () => Array.from({ length: 20 }, () => ({})),
  buildViews: () => [],
})

/** A tab as the database takes it: columns and rows bring their ids, so that cells and views can name them. */
function packTab({ name, properties, buildRows, buildViews }: TabDefinition) {
  const columns = properties.map(
    (column, place): NewProperty => ({ ...column, id: crypto.randomUUID(), position: place }),
  )
  const ids = new Map(columns.map((column) => [column.name, column.id]))
  const added = buildRows(ids).map((data, place) => ({
    id: crypto.randomUUID(),
    data,
    position: place,
  }))
  const { added: rows = [] } = packChange({ added }) as { added?: [] }
  return { name, properties: columns as never, rows, views: buildViews(ids) as never }
}

/** Adds a tab with its columns, rows and views: all of it or nothing. */
export async function addTab(sheetId: string, definition: TabDefinition): Promise<WorkbookTab> {
  const { name, properties, rows, views } = packTab(definition)
  const tab = { p_name: name, p_properties: properties, p_rows: rows, p_views: views }
  return dataOf(await supabase.rpc('add_sheet_tab', { p_sheet_id: sheetId, ...tab })) as WorkbookTab
}

/** A tab that can't be made leaves its place empty, and the others come all the same. */
async function addSheet(
  workspaceId: string,
  { name, icon, sidebarSection, tabs }: StarterSheet,
): Promise<string> {
  const made = await supabase.rpc('add_sheet', {
    p_workspace_id: workspaceId,
    p_name: name,
    p_icon: icon,
    ...(sidebarSection && { p_sidebar_section: sidebarSection }),
    p_tabs: tabs.map(packTab),
  })
  const { id, failed } = readObject(dataOf(made))
  for (const [tab, reason] of Object.entries(readObject(failed))) {
    console.error(`Failed to create database for tab ${tab}:`, reason)
  }
  return String(id)
}

/**
 * Makes the page that holds a workspace's tables where it is missing, and adds the starter workbooks. Each call adds them,
 * except where `onlyNew` leaves a workspace alone in which somebody has had spreadsheets. True where it did.
 */
export async function ensureSheetSystemPage(
  workspaceId: string,
  onlyNew = false,
): Promise<boolean> {
  const { data, error } = await supabase.rpc('fill_sheets', {
    p_workspace_id: workspaceId,
    p_sheets: starterSheets.map(({ name, icon, sidebarSection, tabs }) => ({
      name,
      icon,
      section: sidebarSection || null,
      tabs: tabs.map(packTab),
    })),
    p_only_new: onlyNew,
  })
  if (error) {
    console.error('Failed to get/create system page', error)
    return false
  }
  for (const [sheet, reason] of Object.entries(readObject(data))) {
    console.error(`Failed to create sheet ${sheet}:`, reason)
  }
  return data !== null
}

/** A new workbook with one empty table. */
export const addWorkbook = (workspaceId: string, name: string) =>
  write({
    run: () =>
      addSheet(workspaceId, { name, icon: '📗', sidebarSection: '', tabs: [blankTab('Table')] }),
    changes: ['sheets', 'sheet_databases'],
    failure: 'Failed to create workbook',
  })
