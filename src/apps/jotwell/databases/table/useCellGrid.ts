import { useRef, useState } from 'react'
import { useHeldRow } from '#core/live/useHeldRow.ts'
import { rowPlaces } from '#lib/databases/model.ts'
import { clamp } from '#lib/number.ts'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'

/** A cell by its row and column, so that it stays the same one while others add and sort rows. */
export interface Place {
  rowId: string
  propertyId: string
}

/** The blank line under the last row: what is written there becomes a row. */
export const blankRow = 'new'

export interface Block {
  top: number
  bottom: number
  left: number
  right: number
}

/** Which cells are selected, and how the keys move that. A row stays at its place while somebody writes in it. */
export function useCellGrid(
  known: readonly RowRecord[],
  properties: readonly PropertyRecord[],
  isWriting: boolean,
) {
  const [places, setPlaces] = useState<{ active: Place; end: Place }>()
  const rows = useHeldRow(known, isWriting ? places?.active.rowId : undefined)
  const latest = useRef({ rows, properties })
  latest.current = { rows, properties }

  const indexOf = ({ rowId, propertyId }: Place) => {
    const row = rowId === blankRow ? rows.length : (rowPlaces(rows).get(rowId) ?? -1)
    const column = properties.findIndex(({ id }) => id === propertyId)
    return row < 0 || column < 0 ? undefined : { row, column }
  }
  const active = places && indexOf(places.active)
  const end = places && (indexOf(places.end) ?? active)
  const placeAt = (row: number, column: number): Place => {
    const now = latest.current
    return {
      rowId: now.rows[clamp(row, 0, now.rows.length)]?.id ?? blankRow,
      propertyId: now.properties[clamp(column, 0, now.properties.length - 1)]!.id,
    }
  }
  const select = (place: Place, extend = false) =>
    setPlaces((before) => ({ active: extend && before ? before.active : place, end: place }))
  /** Selects a first cell, unless the press that brought the focus has chosen one. */
  const enter = () => {
    const place = placeAt(0, 0)
    setPlaces((before) => before ?? { active: place, end: place })
  }
  const block: Block | undefined = active &&
    end && {
      top: Math.min(active.row, end.row),
      bottom: Math.max(active.row, end.row),
      left: Math.min(active.column, end.column),
      right: Math.max(active.column, end.column),
    }
  return {
    rows,
    place: places?.active,
    active,
    end,
    block,
    placeAt,
    select,
    enter,
    clear: () => setPlaces(undefined),
  }
}

/** Where a key leads from a cell; nothing for keys that don't move. */
export function destinationOf(
  { key, ctrlKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>,
  from: { row: number; column: number },
  { rows, columns, page }: { rows: number; columns: number; page: number },
): { row: number; column: number } | undefined {
  const { row, column } = from
  const far = ctrlKey || metaKey
  const last = Math.max(rows - 1, 0)
  switch (key) {
    case 'ArrowUp':
      return { row: far ? 0 : row - 1, column }
    case 'ArrowDown':
      return { row: far ? last : row + 1, column }
    case 'ArrowLeft':
      return { row, column: far ? 0 : column - 1 }
    case 'ArrowRight':
      return { row, column: far ? columns - 1 : column + 1 }
    case 'Home':
      return { row: far ? 0 : row, column: 0 }
    case 'End':
      return { row: far ? last : row, column: columns - 1 }
    case 'PageUp':
      return { row: row - page, column }
    case 'PageDown':
      return { row: Math.min(row + page, last), column }
  }
}
