import { writeFigure } from '#core/ui/notation.ts'
import { type Cells, rowPlaces } from '#lib/databases/model.ts'
import { rewrittenFormulas } from '#lib/databases/rewrittenFormulas.ts'
import {
  type NewSheetRow,
  type PropertyPatch,
  type PropertyRecord,
  placesAt,
  type RowRecord,
  type SheetChange,
} from '#lib/databases/sheetChange.ts'
import { withShownPlaces } from '#lib/databases/shownPlaces.ts'
import type { TableChange } from '#lib/formula/rewrite.ts'
import { readObject } from '#lib/read.ts'
import type { ChangeKind, SheetHistory } from './sheetHistory.ts'
import type { SheetTable } from './sheetTable.ts'

const count = (number: number, one: string) =>
  number === 1 ? `1 ${one}` : `${writeFigure(number)} ${one}s`

const withPatches = (
  patches: Record<string, PropertyPatch>,
  more: Record<string, PropertyPatch>,
): Record<string, PropertyPatch> => {
  const all = { ...patches }
  for (const [id, patch] of Object.entries(more)) {
    const options = { ...all[id]?.options, ...patch.options }
    all[id] = { ...all[id], ...patch, ...(Object.keys(options).length && { options }) }
  }
  return all
}

/** Everything that can be done to a tab's rows and columns. Each call is one change, and one step to undo. */
export function sheetActions(
  table: SheetTable,
  history: Pick<SheetHistory, 'pushAction' | 'forgetAction'>,
) {
  const addedHere = new Set<string>()

  /** Stores a change, whole or not at all, and keeps the way back. */
  function commit(wanted: SheetChange, type: ChangeKind, description: string): Promise<void> {
    if (type !== 'import') for (const { id } of wanted.added ?? []) addedHere.add(id)
    const change = withShownPlaces(wanted, table.columns())
    const { stored, undo, redo } = table.commit(change, type === 'import')
    // Without a connection they are stored later, and the next step needn't wait for them.
    const step = history.pushAction({
      type,
      description,
      undo: () => void undo(),
      redo: () => void redo(),
    })
    stored.catch(() => history.forgetAction(step))
    return stored
  }

  const storedCells = (row: RowRecord): Cells => {
    const stored = table.columns().filter(({ type }) => type !== 'formula' && type !== 'rollup')
    const held = readObject(row.data)
    return Object.fromEntries(stored.flatMap(({ id }) => (id in held ? [[id, held[id]]] : [])))
  }

  /** The change that puts rows before the one at an index of the stored order. */
  function insertion(
    index: number,
    list: readonly Cells[],
  ): SheetChange & { added: NewSheetRow[] } {
    const rows = table.rows()
    const { places, positions } = placesAt(rows, index, list.length)
    const added = list.map((data, n) => ({ id: crypto.randomUUID(), data, position: places[n]! }))
    const properties =
      index < rows.length
        ? rewrittenFormulas(
            table.columns(),
            list.map(() => ({ of: 'rows', kind: 'insert', index })),
          )
        : {}
    return {
      added,
      ...(positions && { positions }),
      ...(Object.keys(properties).length && { properties }),
    }
  }
  function insertAt(index: number, list: readonly Cells[], description: string): string[] {
    const change = insertion(index, list)
    void commit(change, 'rows', description)
    return change.added.map(({ id }) => id)
  }

  const placeOf = (rowId: string) => rowPlaces(table.rows()).get(rowId) ?? -1
  const addRows = (list: readonly Cells[]) =>
    insertAt(table.rows().length, list, `Add ${count(list.length, 'row')}`)

  /** The change that takes rows away; formulas that name cells follow theirs. */
  function removal(ids: Iterable<string>): SheetChange & { removed: string[] } {
    const removed = [...ids]
    const places = removed.map(placeOf).sort((a, b) => b - a)
    const properties = rewrittenFormulas(
      table.columns(),
      places.map((index) => ({ of: 'rows', kind: 'delete', index })),
    )
    return { removed, ...(Object.keys(properties).length && { properties }) }
  }
  function deleteRows(ids: Iterable<string>): Promise<void> {
    const change = removal(ids)
    return commit(change, 'rows', `Delete ${count(change.removed.length, 'row')}`)
  }

  function duplicateRows(ids: Iterable<string>): string[] {
    const places = [...ids].map(placeOf).filter((place) => place >= 0)
    places.sort((a, b) => a - b)
    if (places.length === 0) return []
    const rows = table.rows()
    const copies = places.map((place) => storedCells(rows[place]!))
    return insertAt(places.at(-1)! + 1, copies, `Duplicate ${count(copies.length, 'row')}`)
  }

  /** Puts rows before another one, or last. */
  function moveRows(ids: ReadonlySet<string>, beforeId: string | null): void {
    const rows = table.rows()
    const moved = rows.filter(({ id }) => ids.has(id))
    const others = rows.filter(({ id }) => !ids.has(id))
    const before = beforeId === null ? others.length : others.findIndex(({ id }) => id === beforeId)
    const target = before < 0 ? others.length : before
    const { places, positions } = placesAt(others, target, moved.length)
    const all = new Map([
      ...(positions ?? []),
      ...moved.map(({ id }, n) => [id, places[n]!] as const),
    ])
    void commit({ positions: all }, 'rows', `Move ${count(moved.length, 'row')}`)
  }

  /** Columns in the order given; formulas that name cells follow theirs. */
  function onReorderProperties(ids: readonly string[]): void {
    const order = table.columns().map(({ id }) => id)
    const shifts: TableChange[] = []
    for (const [to, id] of ids.entries()) {
      const from = order.indexOf(id)
      if (from < 0 || from === to) continue
      order.splice(to, 0, ...order.splice(from, 1))
      shifts.push({ of: 'columns', kind: 'move', from, to })
    }
    if (shifts.length === 0) return
    const positions = Object.fromEntries(order.map((id, position) => [id, { position }]))
    const formulas = rewrittenFormulas(table.columns(), shifts)
    void commit({ properties: withPatches(positions, formulas) }, 'columns', 'Move column')
  }

  async function onAddProperty(
    name: string,
    type: string,
    options: Cells = {},
    place?: number,
    /** What its cells begin with, by row. */
    values?: ReadonlyMap<string, unknown>,
  ): Promise<PropertyRecord> {
    const columns = table.columns()
    const last = columns.reduce((most, { position }) => Math.max(most, position), -1)
    const position = place ?? last + 1
    const id = crypto.randomUUID()
    const giving = columns.filter((each) => place !== undefined && each.position >= place)
    const moved = Object.fromEntries(
      giving.map((each) => [each.id, { position: each.position + 1 }]),
    )
    const index = columns.length - giving.length
    const formulas = giving.length
      ? rewrittenFormulas(columns, [{ of: 'columns', kind: 'insert', index }])
      : {}
    const properties = withPatches(moved, formulas)
    const stored = commit(
      {
        columns: [{ id, name, type, options, position }],
        ...(Object.keys(properties).length && { properties }),
        ...(values?.size && {
          cells: new Map([...values].map(([rowId, value]) => [rowId, { [id]: value }])),
        }),
      },
      'columns',
      `Add column "${name}"`,
    )
    await stored
    return table.columns().find((column) => column.id === id)!
  }

  /** The same column with its values, to the right of it. */
  async function onDuplicateProperty(id: string): Promise<PropertyRecord | undefined> {
    const columns = table.columns()
    const index = columns.findIndex((each) => each.id === id)
    const column = columns[index]
    if (!column) return undefined
    const names = new Set(columns.map(({ name }) => name))
    let name = `${column.name} copy`
    for (let number = 2; names.has(name); number += 1) name = `${column.name} copy ${number}`
    const isStored = column.type !== 'formula' && column.type !== 'rollup'
    const values = new Map<string, unknown>()
    for (const row of isStored ? table.rows() : []) {
      const value = readObject(row.data)[id]
      if (value !== undefined && value !== null) values.set(row.id, value)
    }
    const place = columns[index + 1]?.position ?? column.position + 1
    return onAddProperty(name, column.type, readObject(column.options), place, values)
  }

  function onUpdateProperty(
    id: string,
    { options, ...change }: { name?: string; type?: string; options?: unknown },
    /** Cells that change along with it. */
    cells?: ReadonlyMap<string, Cells>,
  ): Promise<void> {
    const columns = table.columns()
    const column = columns.find((each) => each.id === id)
    if (!column) return Promise.resolve()
    const patch: PropertyPatch = change
    if (options !== undefined) {
      // The given settings stand for all of them; only what differs is written, so that others keep theirs.
      const held = readObject(column.options)
      const next = readObject(options)
      const gone = Object.keys(held).filter((key) => next[key] === undefined)
      const changed = Object.entries(next).filter(
        ([key, value]) =>
          value !== undefined && JSON.stringify(value) !== JSON.stringify(held[key]),
      )
      patch.options = Object.fromEntries([...gone.map((key) => [key, null]), ...changed])
    }
    const { name } = change
    const formulas =
      name !== undefined && name !== column.name
        ? rewrittenFormulas(columns, [{ kind: 'rename', from: column.name, to: name }])
        : {}
    return commit(
      { properties: withPatches({ [id]: patch }, formulas), ...(cells?.size && { cells }) },
      'columns',
      `Change column "${name ?? column.name}"`,
    )
  }

  function onDeleteProperty(id: string): Promise<void> {
    const columns = table.columns()
    const index = columns.findIndex((each) => each.id === id)
    const others = columns.filter((each) => each.id !== id)
    const properties = rewrittenFormulas(others, [{ of: 'columns', kind: 'delete', index }])
    const change = { dropped: [id], ...(Object.keys(properties).length && { properties }) }
    return commit(change, 'columns', `Delete column "${columns[index]?.name ?? ''}"`)
  }

  return {
    /** Rows that were begun in this window: a filter would take them away before anything stands in them. */
    addedHere,
    commit,
    /** Cells of one row or of thousands, by row and column. The others stay as they are. */
    writeCells: (cells: ReadonlyMap<string, Cells>, description: string) =>
      cells.size ? commit({ cells }, 'cells', description) : Promise.resolve(),
    /** Lets somebody take back what the server wrote into cells at their wish. */
    noteWritten(
      written: ReadonlyMap<string, Cells>,
      before: ReadonlyMap<string, Cells>,
      description: string,
    ): void {
      const { undo, redo } = table.waysBack({ changed: written }, { changed: before })
      history.pushAction({
        type: 'cells',
        description,
        undo: () => void undo(),
        redo: () => void redo(),
      })
    },
    onUpdateCellValue(rowId: string, propertyId: string, value: unknown): Promise<void> {
      const name = table.columns().find(({ id }) => id === propertyId)?.name ?? 'cell'
      const cells = new Map([[rowId, { [propertyId]: value ?? null }]])
      return commit({ cells }, 'cells', `Edit ${name}`)
    },
    onAddRow: (values: Cells = {}): string => addRows([values])[0]!,
    addRows,
    insertion,
    /** Empty rows, or rows with these cells, above or below another one. */
    insertRows: (rowId: string, side: 'above' | 'below', list: readonly Cells[] = [{}]) =>
      insertAt(
        placeOf(rowId) + (side === 'below' ? 1 : 0),
        list,
        `Insert ${count(list.length, 'row')}`,
      ),
    onDeleteRow: (rowId: string) => deleteRows([rowId]),
    deleteRows,
    removal,
    onDuplicateRow: (rowId: string) => duplicateRows([rowId]),
    duplicateRows,
    moveRows,
    /** Moves a row to a place in the stored order, counted from 0 and given as text. */
    onReorderRows(rowId: string, place: string): void {
      const others = table.rows().filter(({ id }) => id !== rowId)
      moveRows(new Set([rowId]), others[Number(place)]?.id ?? null)
    },
    onAddProperty,
    onDuplicateProperty,
    onUpdateProperty,
    onDeleteProperty,
    onReorderProperties,
  }
}

export type SheetActions = ReturnType<typeof sheetActions>
