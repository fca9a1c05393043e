/*
 * Sets how the connectors of a board are kept, and translates between a stored row and the view
 * that is drawn. On the way to the view, gaps are filled with defaults; on the way back, only the
 * fields named in a change are renamed, so defaults do not slip into the row by themselves.
 */
import type { Row } from '#core/data/client.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { readList, readNumber, readObject, readOneOf } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { type Port, ports } from '#lib/shapes/connectorPath.ts'

export type BoardConnector = Row<'slatewell_connectors'>

export const keptConnectors = keptTable({
  table: 'slatewell_connectors',
  scope: 'board_id',
  fields: [
    'from_element_id',
    'to_element_id',
    'from_port',
    'to_port',
    'style',
    'color',
    'stroke_width',
    'label',
    'start_arrow',
    'end_arrow',
    'waypoints',
    'show_label',
  ],
  givesWay: ['style', 'color', 'stroke_width', 'start_arrow', 'end_arrow', 'show_label'],
  together: [
    ['from_element_id', 'from_port'],
    ['to_element_id', 'to_port'],
  ],
  texts: ['label'],
  ordered: ['waypoints'],
  // The oldest comes first, the other way round from the boards.
  order: (a, b) => (a.created_at < b.created_at ? -1 : a.created_at > b.created_at ? 1 : 0),
  nameOf: ({ label }) => label || 'Connector',
})

/** A connector as it is drawn, with what a row leaves open. */
export interface ConnectorView {
  id: string
  fromElementId: string
  fromPort: Port
  toElementId: string
  toPort: Port
  /** "curved", "straight", or anything else for right angles. */
  style: string
  color: string
  strokeWidth: number
  label: string
  startArrow: string
  endArrow: string
  waypoints: readonly Point[]
  showLabel: boolean
}

/**
 * Views are remembered by row object, so one row gives the same view object each time, and an
 * entry can go when its row does. A row must be replaced, not altered in place, or its old view is
 * returned.
 */
const known = new WeakMap<object, ConnectorView>()

export function toConnectorView(
  row: Omit<BoardConnector, 'board_id' | 'created_at'>,
): ConnectorView {
  const found = known.get(row)
  if (found) return found
  // An empty text or a zero counts as left open: a stroke_width of 0 or null is drawn as 2.
  // Without arrows set, only the end has one. The label is hidden only by an explicit false, so
  // null shows it.
  const view: ConnectorView = {
    id: row.id,
    fromElementId: row.from_element_id,
    fromPort: readOneOf(row.from_port, ports, 'right'),
    toElementId: row.to_element_id,
    toPort: readOneOf(row.to_port, ports, 'left'),
    style: row.style || 'curved',
    color: row.color || 'hsl(var(--primary))',
    strokeWidth: row.stroke_width || 2,
    label: row.label || '',
    startArrow: row.start_arrow || 'none',
    endArrow: row.end_arrow || 'filled',
    waypoints: readList(row.waypoints).map((point) => {
      const { x, y } = readObject(point)
      return { x: readNumber(x, 0), y: readNumber(y, 0) }
    }),
    showLabel: row.show_label !== false,
  }
  known.set(row, view)
  return view
}

/** What a change of the view is in the row. */
export const toConnectorRow = (change: Partial<ConnectorView>): Partial<BoardConnector> => {
  // The Record type demands an entry for each field of the view, so a new field without a column
  // name does not compile.
  const names: Record<keyof ConnectorView, keyof BoardConnector> = {
    id: 'id',
    fromElementId: 'from_element_id',
    fromPort: 'from_port',
    toElementId: 'to_element_id',
    toPort: 'to_port',
    style: 'style',
    color: 'color',
    strokeWidth: 'stroke_width',
    label: 'label',
    startArrow: 'start_arrow',
    endArrow: 'end_arrow',
    waypoints: 'waypoints',
    showLabel: 'show_label',
  }
  // Only keys present in the change are carried over, with their values untouched: { strokeWidth:
  // 4 } becomes { stroke_width: 4 }.
  const entries = Object.entries(change) as [keyof ConnectorView, unknown][]
  return Object.fromEntries(entries.map(([key, value]) => [names[key], value]))
}
