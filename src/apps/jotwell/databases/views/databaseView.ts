import {
  CalendarDays,
  ChartGantt,
  Columns3,
  LayoutGrid,
  List,
  type LucideIcon,
  Table2,
} from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import type { FilterGroup } from '#lib/databases/filters.ts'
import type { ViewSort } from '#lib/databases/sorts.ts'
import { readList, readObject } from '#lib/read.ts'
import type { PropertyRecord } from '../tableRecords.ts'

export const viewTypes = {
  table: { label: 'Table', icon: Table2 },
  board: { label: 'Board', icon: Columns3 },
  calendar: { label: 'Calendar', icon: CalendarDays },
  timeline: { label: 'Timeline', icon: ChartGantt },
  gallery: { label: 'Gallery', icon: LayoutGrid },
  list: { label: 'List', icon: List },
} satisfies Record<string, { label: string; icon: LucideIcon }>

export type ViewType = keyof typeof viewTypes

export const viewTypeNames = Object.keys(viewTypes) as ViewType[]

/** One way of looking at a table. */
export interface DatabaseView {
  id: string
  type: ViewType
  name: string
  filter: FilterGroup
  sorts: ViewSort[]
  hiddenPropertyIds: string[]
  /** Columns that came later stand behind these. */
  propertyOrder: string[]
  groupByPropertyId: string | null
  datePropertyId: string | null
  startDatePropertyId: string | null
  endDatePropertyId: string | null
  coverPropertyId: string | null
}

type ViewRecord = Row<'database_views'>

const columns = {
  type: 'type',
  name: 'name',
  filter: 'filter',
  sorts: 'sorts',
  hiddenPropertyIds: 'hidden_property_ids',
  propertyOrder: 'property_order',
  groupByPropertyId: 'group_by_property_id',
  datePropertyId: 'date_property_id',
  startDatePropertyId: 'start_date_property_id',
  endDatePropertyId: 'end_date_property_id',
  coverPropertyId: 'cover_property_id',
} satisfies Record<Exclude<keyof DatabaseView, 'id'>, keyof ViewRecord>

/** The settings of a view, or some of them, as they are stored. */
export const storedSettings = (view: Partial<DatabaseView>): Partial<ViewRecord> =>
  Object.fromEntries(
    Object.entries(columns).flatMap(([key, column]) => {
      const value = view[key as keyof typeof columns]
      return value === undefined ? [] : [[column, value]]
    }),
  )

const emptyFilter: FilterGroup = { id: 'root', operator: 'and', filters: [] }

export const newView = (id: string, type: ViewType, name: string): DatabaseView => ({
  id,
  type,
  name,
  filter: emptyFilter,
  sorts: [],
  hiddenPropertyIds: [],
  propertyOrder: [],
  groupByPropertyId: null,
  datePropertyId: null,
  startDatePropertyId: null,
  endDatePropertyId: null,
  coverPropertyId: null,
})

export const readView = (record: ViewRecord): DatabaseView => ({
  id: record.id,
  type: Object.hasOwn(viewTypes, record.type) ? (record.type as ViewType) : 'table',
  name: record.name,
  filter: { ...emptyFilter, ...readObject(record.filter) } as FilterGroup,
  sorts: readList(record.sorts) as ViewSort[],
  hiddenPropertyIds: record.hidden_property_ids,
  propertyOrder: record.property_order,
  groupByPropertyId: record.group_by_property_id,
  datePropertyId: record.date_property_id,
  startDatePropertyId: record.start_date_property_id,
  endDatePropertyId: record.end_date_property_id,
  coverPropertyId: record.cover_property_id,
})

/**
 * What a new view begins with. It keeps the columns that it found, whatever order they get later, and the
 * bars of a timeline have an end where there is a second date.
 */
export function startingSettings(
  type: ViewType,
  properties: readonly PropertyRecord[],
): Partial<DatabaseView> {
  const [start = null, end = null] = dateProperties(properties).map(({ id }) => id)
  if (type === 'board') return { groupByPropertyId: selectProperties(properties)[0]?.id ?? null }
  if (type === 'calendar') return { datePropertyId: start }
  return type === 'timeline' ? { startDatePropertyId: start, endDatePropertyId: end } : {}
}

export const isTitle = ({ is_title, type }: Pick<PropertyRecord, 'is_title' | 'type'>) =>
  is_title || type === 'title'

/** All columns in the order of the view. */
export function orderProperties<Property extends { id: string }>(
  properties: readonly Property[],
  order: readonly string[],
): readonly Property[] {
  if (order.length === 0) return properties
  const places = new Map(order.map((id, index) => [id, index]))
  const placeOf = ({ id }: Property) => places.get(id) ?? order.length
  return [...properties].sort((a, b) => placeOf(a) - placeOf(b))
}

/** Whether a sort decides on the order of the rows. One by a column that is gone doesn't. */
export const isSorted = (
  { sorts }: Pick<DatabaseView, 'sorts'>,
  properties: readonly Pick<PropertyRecord, 'id'>[],
) => sorts.some(({ propertyId }) => properties.some(({ id }) => id === propertyId))

const ofType = (properties: readonly PropertyRecord[], types: readonly string[]) =>
  properties.filter(({ type }) => types.includes(type))

export const selectProperties = (properties: readonly PropertyRecord[]) =>
  ofType(properties, ['select'])
export const dateProperties = (properties: readonly PropertyRecord[]) =>
  ofType(properties, ['date'])
export const coverCandidates = (properties: readonly PropertyRecord[]) =>
  ofType(properties, ['attachment', 'url'])

const chosen = (properties: readonly PropertyRecord[], id: string | null) =>
  properties.find((property) => property.id === id)

/** The columns that a layout works with. What nobody chose, or is gone, is the first that fits. */
export function layoutProperties(view: DatabaseView, properties: readonly PropertyRecord[]) {
  const dates = dateProperties(properties)
  const selects = selectProperties(properties)
  const wanted = view.type === 'timeline' ? view.startDatePropertyId : view.datePropertyId
  const start = chosen(dates, wanted) ?? dates[0]
  const end = chosen(dates, view.endDatePropertyId)
  return {
    groupBy: chosen(selects, view.groupByPropertyId) ?? selects[0],
    start,
    end: end === start ? undefined : end,
    color: selects[0],
    cover: chosen(coverCandidates(properties), view.coverPropertyId),
  }
}
