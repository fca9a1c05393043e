import type { Cells, SelectOption } from '#lib/databases/model.ts'
import type { ViewSpecificConfig } from '../useSheetViews.ts'
import type { ColumnDefinition, TabDefinition, WorkbookTab } from '../workbooks.ts'

export const option = (id: string, name: string, color: string): SelectOption => ({
  id,
  name,
  color,
})

/** Columns as they are written here: a name with its type, and the options of a choice or a formula. */
export type Columns = readonly (readonly [
  name: string,
  type: string,
  details?: readonly SelectOption[] | string,
])[]

function columnOf([name, type, details]: Columns[number], index: number): ColumnDefinition {
  const money = { format: 'currency', currency: 'USD' }
  const options =
    type === 'currency'
      ? money
      : type === 'money formula'
        ? { formula: details, formulaResultType: 'number', ...money }
        : typeof details === 'string'
          ? { formula: details }
          : details && { options: details }
  const stored = { currency: 'number', 'money formula': 'formula' }[type] ?? type
  return { name, type: stored, is_title: index === 0, options: options ?? {} }
}

type Ids = (name: string) => string

/** Saved views by their names. */
export const viewsOf =
  (views: (id: Ids) => Record<string, ViewSpecificConfig>): TabDefinition['buildViews'] =>
  (ids) =>
    Object.entries(views((column) => ids.get(column)!)).map(([name, config]) => ({ name, config }))

/** A tab whose rows list their values in the order of the columns, and whose views name columns. */
export function defineTab(
  name: string,
  columns: Columns,
  rows: readonly (readonly unknown[])[],
  views: (id: Ids) => Record<string, ViewSpecificConfig> = () => ({}),
): TabDefinition {
  return {
    name,
    properties: columns.map(columnOf),
    buildRows: (ids) =>
      rows.map(
        (row): Cells => Object.fromEntries(row.map((cell, n) => [ids.get(columns[n]![0])!, cell])),
      ),
    buildViews: viewsOf(views),
  }
}

export type AddTab = (tab: TabDefinition) => Promise<WorkbookTab | undefined>

/** Adds tabs one after the other; without the first one the others make no sense. */
export async function seedTabs(
  add: AddTab,
  [first, ...others]: readonly TabDefinition[],
): Promise<string | undefined> {
  const added = first && (await add(first))
  if (!added) return undefined
  for (const tab of others) await add(tab)
  return added.id
}

export const kanban = (id: Ids, group: string, title: string, ...subtitles: string[]) => ({
  viewType: 'kanban',
  kanban: {
    groupByPropertyId: id(group),
    titlePropertyId: id(title),
    ...(subtitles.length && { subtitlePropertyIds: subtitles.map(id) }),
    showUngrouped: true,
  },
})

export const gallery = (
  id: Ids,
  size: 'small' | 'medium',
  title: string,
  ...visible: string[]
) => ({
  viewType: 'gallery',
  gallery: {
    titlePropertyId: id(title),
    visiblePropertyIds: visible.map(id),
    cardSize: size,
    coverFit: 'none',
  },
})

export const calendar = (id: Ids, date: string, title: string, color: string) => ({
  viewType: 'calendar',
  calendar: {
    datePropertyId: id(date),
    titlePropertyId: id(title),
    colorMode: 'property',
    colorPropertyId: id(color),
  },
})

export const timeline = (id: Ids, start: string, end: string, title: string, group: string) => ({
  viewType: 'timeline',
  timeline: {
    startDatePropertyId: id(start),
    endDatePropertyId: id(end),
    titlePropertyId: id(title),
    groupByPropertyId: id(group),
  },
})
