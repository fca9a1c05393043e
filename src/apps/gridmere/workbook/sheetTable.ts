import { queryClient } from '#core/data/queries.ts'
import { cellRows, newRow } from '#core/live/cellRows.ts'
import type { Fields, KeptChange } from '#core/live/keptChange.ts'
import type { Step } from '#core/live/keptList.ts'
import { keptListOf } from '#core/live/openLists.ts'
import { columnsKey } from '#core/live/storeCells.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { isEmptyCell } from '#lib/databases/model.ts'
import {
  changeColumns,
  columnsBefore,
  type PropertyPatch,
  type PropertyRecord,
  type RowRecord,
  type SheetChange,
} from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'

type ColumnChange = Pick<SheetChange, 'columns' | 'dropped' | 'properties'>

const columnsOf = ({ columns, dropped, properties }: SheetChange): ColumnChange => ({
  ...(columns?.length && { columns }),
  ...(dropped?.length && { dropped }),
  ...(properties && { properties }),
})

/** A column's settings as one list of fields, and back. */
const flat = ({ options = {}, ...patch }: PropertyPatch): Fields => ({
  ...patch,
  ...Object.fromEntries(Object.entries(options).map(([key, value]) => [`options/${key}`, value])),
})
function unflat(fields: Fields): PropertyPatch {
  const patch: Record<string, unknown> = {}
  const options: Record<string, unknown> = {}
  for (const [key, value] of Object.entries(fields)) {
    if (key.startsWith('options/')) options[key.slice(8)] = value
    else patch[key] = value
  }
  return { ...patch, ...(Object.keys(options).length && { options }) }
}

/**
 * One tab's rows and columns in this window. The rows are a kept list; what changes the columns goes with the
 * rows' changes, since formulas and cells change along.
 */
export function sheetTable(userId: string, databaseId: string) {
  const list = keptListOf(cellRows, userId, databaseId)
  const stored = () => queryClient.getQueryData<readonly PropertyRecord[]>(columnsKey(databaseId))
  let known: { stored: unknown; waiting: unknown; shown: readonly PropertyRecord[] } | undefined

  /** As they are shown: those of the server, with what waits here. */
  function columns(): readonly PropertyRecord[] {
    const [held, waiting] = [stored(), list.waiting()]
    if (known?.stored !== held || known?.waiting !== waiting) {
      const shown = waiting.reduce(
        (all, { change }) => (change.along ? changeColumns(all, change.along, databaseId) : all),
        held ?? [],
      )
      known = { stored: held, waiting, shown }
    }
    return known!.shown
  }

  /** A change of columns the other way round, without settings that somebody else changed since. */
  function stillOwn(to: ColumnChange, from: ColumnChange): ColumnChange | undefined {
    const now = new Map(columns().map((column) => [column.id, column]))
    const properties = Object.entries(to.properties ?? {}).flatMap(([id, patch]) => {
      const column = now.get(id)
      if (!column) return []
      const held = flat({ ...column, options: readObject(column.options) })
      const wrote = flat(from.properties?.[id] ?? {})
      const own = Object.entries(flat(patch)).filter(([key]) => sameCell(held[key], wrote[key]))
      return own.length ? [[id, unflat(Object.fromEntries(own))] as const] : []
    })
    const change = columnsOf({
      ...to,
      properties: properties.length ? Object.fromEntries(properties) : undefined,
    })
    return Object.keys(change).length ? change : undefined
  }
  /** Whether a column that was added holds more than it came with. */
  const isFilledSince = (id: string, cells: SheetChange['cells']) =>
    list.rows().some((row) => {
      const cell = readObject(row.data)[id]
      return !isEmptyCell(cell) && !sameCell(cell, cells?.get(row.id)?.[id])
    })

  return {
    ...list,
    columns,
    /** Shows a change, stores it, and knows the ways back and forth. A file's rows give way: they can be read again. */
    commit(change: SheetChange, givesWay = false): Step {
      const { added = [], removed, cells, positions } = change
      const changed = new Map<string, Fields>(cells)
      for (const [id, position] of positions ?? []) {
        changed.set(id, { ...changed.get(id), position })
      }
      const forth = columnsOf(change)
      const back = columnsBefore(change, columns())
      const rows: KeptChange<RowRecord> = {
        added: added.map(({ id, data, position }) => newRow(databaseId, id, data, position)),
        removed,
        changed,
        ...(Object.keys(forth).length && { along: forth }),
      }
      return list.change(rows, {
        givesWay,
        along: {
          undo: () => {
            const dropped = back.dropped?.filter((id) => !isFilledSince(id, cells))
            return stillOwn({ ...back, dropped }, forth)
          },
          redo: () => stillOwn(forth, back),
        },
      })
    },
  }
}

export type SheetTable = ReturnType<typeof sheetTable>
