import {
  type ColDef,
  ColumnApiModule,
  ColumnAutoSizeModule,
  createGrid,
  EventApiModule,
  type ICellRendererComp,
  type ICellRendererParams,
  type IHeaderComp,
  type IHeaderParams,
  InfiniteRowModelModule,
  ModuleRegistry,
  RenderApiModule,
  ScrollApiModule,
  themeQuartz,
} from 'ag-grid-community'
import { cellOf, type LinkedTables, optionOf } from '#lib/databases/model.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import type { ViewSort } from '#lib/databases/sorts.ts'
import { columnLetters } from '#lib/formula/reference.ts'
import type { Block, CellPlace } from './cellMoves.ts'
import { type CellMarks, cellTypeOf } from './cellTypes.ts'

ModuleRegistry.registerModules([
  InfiniteRowModelModule,
  ColumnApiModule,
  ColumnAutoSizeModule,
  EventApiModule,
  RenderApiModule,
  ScrollApiModule,
])

/** What the cells in view are drawn from. */
export interface GridModel {
  /** What a screen reader calls the table. */
  name: string
  /** The rows shown, in their order. */
  rows: readonly RowRecord[]
  /** A row's place among all rows, as formulas name it. */
  numberOf: (row: RowRecord) => number
  /** The columns shown, the frozen ones first. */
  columns: readonly PropertyRecord[]
  columnPlaces: ReadonlyMap<string, number>
  /** All columns: their letters count hidden ones too. */
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  marks: readonly CellMarks[]
  sort: ViewSort | null
  block: Block | undefined
  active: CellPlace | undefined
  isEditing: boolean
  /** Cells that a drag of the corner would fill. */
  filling: Block | undefined
  selectedIds: ReadonlySet<string>
  /** Other people's cells, by row and column, with their colours. */
  others: ReadonlyMap<string, { displayName: string; color: string }>
  found: ReadonlySet<string>
  foundNow: string | undefined
  commented: ReadonlySet<string>
  canEdit: boolean
  rowHeight: number
}

interface GridEvents {
  onWidth: (propertyId: string, width: number) => void
  onOrder: (propertyIds: readonly string[]) => void
  onScroll: () => void
}

export interface GridLayout {
  columns: readonly { id: string; width: number; isPinned: boolean }[]
  scrollLeft: number
}

export const headerHeight = 32
export const numberWidth = 50
export const numberColumn = '_rowIndex'
export const addColumn = '_add'

const look = themeQuartz.withParams({
  fontFamily: 'inherit',
  fontSize: 13,
  backgroundColor: 'var(--card)',
  foregroundColor: 'var(--foreground)',
  borderColor: 'var(--border)',
  headerBackgroundColor: 'var(--muted)',
  headerTextColor: 'var(--muted-foreground)',
  accentColor: 'var(--primary)',
  wrapperBorder: false,
  wrapperBorderRadius: 0,
  cellHorizontalPadding: 0,
  columnBorder: { style: 'solid', width: 1, color: 'var(--border)' },
  headerColumnBorder: { style: 'solid', width: 1, color: 'var(--border)' },
  pinnedColumnBorder: { style: 'solid', width: 2, color: 'var(--border)' },
  rowHoverColor: 'transparent',
  oddRowBackgroundColor: 'color-mix(in oklab, var(--muted) 45%, var(--card))',
})

const isWithin = (block: Block | undefined, { row, column }: CellPlace): block is Block =>
  block !== undefined &&
  row >= block.top &&
  row <= block.bottom &&
  column >= block.left &&
  column <= block.right

/**
 * The scrolling part of the grid. Its cells are plain elements that read the model by their place, so that
 * 100,000 rows cost no more than a hundred, and a changed cell draws itself alone.
 */
export function openGrid(host: HTMLElement, readModel: () => GridModel, events: GridEvents) {
  const cells = new Set<CellView | NumberView>()
  const headers = new Set<HeaderView>()

  class CellView implements ICellRendererComp {
    readonly #content = document.createElement('div')
    #params!: ICellRendererParams
    #row: RowRecord | undefined
    #property: PropertyRecord | undefined
    #linked: LinkedTables | undefined
    #state = ''
    #marks: Record<string, string> = {}

    init(params: ICellRendererParams) {
      this.#params = params
      cells.add(this)
      this.draw()
    }
    // The grid knows a component by this method of its class.
    getGui() {
      return this.#content
    }
    refresh(params: ICellRendererParams) {
      this.#params = params
      this.draw()
      return true
    }
    destroy() {
      cells.delete(this)
    }
    place(model: GridModel): CellPlace {
      const { column, node } = this.#params
      return { row: node.rowIndex!, column: model.columnPlaces.get(column!.getColId()) ?? -1 }
    }
    get element() {
      return this.#params.eGridCell
    }
    draw() {
      const model = readModel()
      const place = this.place(model)
      const row = model.rows[place.row]
      const property = model.columns[place.column]
      const isSame =
        row === this.#row && property === this.#property && model.linked === this.#linked
      if (!isSame) {
        this.#row = row
        this.#property = property
        this.#linked = model.linked
        if (row && property) {
          const value = cellOf(row, property.id)
          cellTypeOf(property).draw(this.#content, { value, property, row, linked: model.linked })
        } else this.#content.replaceChildren()
      }
      this.paint(model, place, row, property)
    }
    paint(
      model: GridModel,
      place: CellPlace,
      row: RowRecord | undefined,
      property: PropertyRecord | undefined,
    ) {
      const { element } = this
      const states: string[] = []
      const { active, block } = model
      const isActive = active?.row === place.row && active.column === place.column
      if (isActive) states.push(model.isEditing ? 'editing' : 'active')
      if (isWithin(block, place)) {
        const isMany = block.top < block.bottom || block.left < block.right
        if (isMany) states.push('range')
        if (place.row === block.bottom && place.column === block.right && model.canEdit) {
          states.push('corner')
        }
      }
      if (isWithin(model.filling, place)) states.push('filling')
      const marks: Record<string, string> = {}
      if (row && property) {
        if (model.selectedIds.has(row.id)) states.push('row')
        if (model.found.size || model.commented.size || model.others.size) {
          const key = `${row.id}:${property.id}`
          if (model.found.has(key)) states.push(model.foundNow === key ? 'found-now' : 'found')
          if (model.commented.has(key)) states.push('comment')
          const other = model.others.get(key)
          if (other) {
            states.push('other')
            marks['--other'] = other.color
          }
        }
        for (const markOf of model.marks) {
          const mark = markOf(row, property)
          if (!mark) continue
          if (mark.error) states.push('error')
          if (mark.background) marks['--mark'] = mark.background
          if (mark.color) marks['--ink'] = mark.color
          if (mark.background || mark.color) states.push('marked')
          if (mark.icon) {
            states.push(mark.isIconOnly ? 'icon-only' : 'icon')
            marks['--icon'] = JSON.stringify(mark.icon)
          }
        }
      }
      // Most cells have neither, and touching an element costs more than comparing texts.
      const state = states.join(' ')
      if (this.#state !== state) element.dataset.state = state
      for (const name in this.#marks) if (!(name in marks)) element.style.removeProperty(name)
      for (const name in marks) {
        if (marks[name] !== this.#marks[name]) element.style.setProperty(name, marks[name]!)
      }
      this.#state = state
      this.#marks = marks
    }
  }

  class NumberView implements ICellRendererComp {
    readonly #content = document.createElement('div')
    #params!: ICellRendererParams
    init(params: ICellRendererParams) {
      this.#params = params
      this.#content.className = 'gridmere-row-number'
      cells.add(this)
      this.draw()
    }
    getGui() {
      return this.#content
    }
    refresh(params: ICellRendererParams) {
      this.#params = params
      this.draw()
      return true
    }
    destroy() {
      cells.delete(this)
    }
    draw() {
      const model = readModel()
      const place = this.#params.node.rowIndex!
      const row = model.rows[place]
      const text = row ? String(model.numberOf(row) + 1) : '+'
      if (this.#content.textContent !== text) this.#content.textContent = text
      const isSelected = row !== undefined && model.selectedIds.has(row.id)
      const isActive = model.block && place >= model.block.top && place <= model.block.bottom
      const state = isSelected ? 'selected' : isActive ? 'active' : row ? '' : 'new'
      if (this.#content.dataset.state !== state) this.#content.dataset.state = state
    }
  }

  class HeaderView implements IHeaderComp {
    readonly #content = document.createElement('div')
    #id = ''
    init({ column }: IHeaderParams) {
      this.#id = column.getColId()
      this.#content.className = 'gridmere-header'
      headers.add(this)
      this.draw()
    }
    getGui() {
      return this.#content
    }
    refresh({ column }: IHeaderParams) {
      this.#id = column.getColId()
      this.draw()
      return true
    }
    destroy() {
      headers.delete(this)
    }
    draw() {
      const model = readModel()
      const index = model.properties.findIndex(({ id }) => id === this.#id)
      const property = model.properties[index]
      if (!property) return
      const column = model.columns.indexOf(property)
      const { block, sort } = model
      const isActive = block && column >= block.left && column <= block.right
      this.#content.dataset.state = isActive ? 'active' : ''
      const order = sort?.propertyId === property.id ? (sort.direction === 'asc' ? '↑' : '↓') : ''
      const key = [columnLetters(index), property.name, order].join('\n')
      if (this.#content.dataset.key === key) return
      this.#content.dataset.key = key
      const part = (text: string, className: string) => {
        const element = document.createElement('span')
        element.textContent = text
        element.className = className
        return element
      }
      const menu = document.createElement('button')
      menu.type = 'button'
      menu.tabIndex = -1
      menu.dataset.menu = property.id
      menu.setAttribute('aria-label', `Column menu of ${property.name}`)
      this.#content.replaceChildren(
        part(columnLetters(index), 'letter'),
        part(property.name, 'name'),
        ...(order ? [part(order, 'order')] : []),
        menu,
      )
      this.#content.title = property.name
    }
  }

  class PlainHeader implements IHeaderComp {
    readonly #content = document.createElement('div')
    init({ column }: IHeaderParams) {
      const isAdd = column.getColId() === addColumn
      this.#content.className = isAdd ? 'gridmere-add' : 'gridmere-corner'
      const button = document.createElement('button')
      button.type = 'button'
      button.tabIndex = -1
      button.textContent = isAdd ? '+' : ''
      button.dataset[isAdd ? 'add' : 'all'] = ''
      button.setAttribute('aria-label', isAdd ? 'Add column' : 'Select all rows')
      this.#content.append(button)
    }
    getGui() {
      return this.#content
    }
    refresh() {
      return true
    }
  }

  const columnDefs = (): ColDef[] => {
    const model = readModel()
    const fixed = {
      suppressMovable: true,
      lockPosition: 'left' as const,
      resizable: false,
      headerComponent: PlainHeader,
    }
    return [
      {
        ...fixed,
        colId: numberColumn,
        width: numberWidth,
        minWidth: numberWidth,
        maxWidth: numberWidth,
        pinned: 'left',
        cellRenderer: NumberView,
      },
      ...model.columns.map((property): ColDef => {
        const { width: usual = 180, minWidth = 100 } = cellTypeOf(property)
        const width = optionOf(property, 'width')
        return {
          colId: property.id,
          headerName: property.name,
          width: typeof width === 'number' ? width : usual,
          minWidth,
          pinned: optionOf(property, 'frozen') === true ? 'left' : null,
          suppressMovable: !model.canEdit,
          resizable: true,
          cellRenderer: CellView,
          headerComponent: HeaderView,
        }
      }),
      ...(model.canEdit
        ? [{ ...fixed, lockPosition: 'right' as const, colId: addColumn, width: 44 }]
        : []),
    ]
  }
  const rowCount = () => readModel().rows.length + (readModel().canEdit ? 1 : 0)

  let defs = columnDefs()
  let count = rowCount()
  const api = createGrid(host, {
    theme: look,
    rowModelType: 'infinite',
    // The rows are in the model already: the grid only has to know how many there are.
    datasource: {
      getRows: ({ startRow, endRow, successCallback }) => {
        const last = Math.min(endRow, count)
        successCallback(
          Array.from({ length: Math.max(last - startRow, 0) }, () => ({})),
          count,
        )
      },
    },
    infiniteInitialRowCount: count,
    cacheBlockSize: 1000,
    maxBlocksInCache: 20,
    columnDefs: defs,
    defaultColDef: { sortable: false },
    rowHeight: readModel().rowHeight,
    headerHeight,
    rowBuffer: 12,
    suppressCellFocus: true,
    suppressHeaderFocus: true,
    suppressDragLeaveHidesColumns: true,
    suppressColumnMoveAnimation: true,
    suppressNoRowsOverlay: true,
    suppressLoadingOverlay: true,
    suppressRowHoverHighlight: true,
    onBodyScroll: events.onScroll,
    onColumnResized({ finished, source, column }) {
      events.onScroll()
      if (!finished || source !== 'uiColumnResized' || !column) return
      events.onWidth(column.getColId(), Math.round(column.getActualWidth()))
    },
    onDisplayedColumnsChanged: events.onScroll,
    onGridSizeChanged: events.onScroll,
    onColumnMoved({ finished, source }) {
      if (!finished || source !== 'uiColumnMoved') return
      const ids = api.getAllDisplayedColumns().map((column) => column.getColId())
      events.onOrder(ids.filter((id) => id !== numberColumn && id !== addColumn))
    },
  })

  const signature = (list: readonly ColDef[]) =>
    JSON.stringify(
      list.map(({ colId, width, pinned, minWidth }) => [colId, width, pinned, minWidth]),
    )

  return {
    api,
    /** Brings the grid in step with the model; cells that didn't change are left alone. */
    update() {
      const next = columnDefs()
      if (signature(next) !== signature(defs)) {
        defs = next
        api.setGridOption('columnDefs', next)
      }
      if (rowCount() !== count) {
        count = rowCount()
        api.setRowCount(count, true)
      }
      api.setGridAriaProperty('label', readModel().name)
      for (const cell of cells) cell.draw()
      for (const header of headers) header.draw()
    },
    /** Makes a column wider or narrower, as a drag of its edge does, and answers with its width. */
    widen(id: string, by: number): number | undefined {
      const column = api.getColumn(id)
      if (!column) return undefined
      const before = column.getActualWidth()
      const newWidth = Math.max(before + by, column.getMinWidth())
      if (newWidth !== before) {
        api.setColumnWidths([{ key: column, newWidth }], true, 'uiColumnResized')
      }
      return newWidth
    },
    layout: (): GridLayout => ({
      columns: api.getAllDisplayedColumns().flatMap((column) => {
        const id = column.getColId()
        const isOwn = id === numberColumn || id === addColumn
        return isOwn ? [] : { id, width: column.getActualWidth(), isPinned: column.isPinned() }
      }),
      scrollLeft: api.getHorizontalPixelRange().left,
    }),
    /** Where a cell is on the screen; nothing while it is scrolled away. */
    elementAt({ row, column }: CellPlace): HTMLElement | undefined {
      const model = readModel()
      for (const cell of cells) {
        if (!(cell instanceof CellView)) continue
        const place = cell.place(model)
        if (place.row === row && place.column === column) return cell.element
      }
      return undefined
    },
    placeOf(target: EventTarget | null): (CellPlace & { isNumber: boolean }) | undefined {
      const cell = (target as Element | null)?.closest?.('.ag-cell')
      const row = cell?.closest('[row-index]')?.getAttribute('row-index')
      const id = cell?.getAttribute('col-id')
      if (!cell || row === null || row === undefined || id === addColumn) return undefined
      const column = readModel().columns.findIndex((each) => each.id === id)
      return { row: Number(row), column: Math.max(column, 0), isNumber: id === numberColumn }
    },
    reveal({ row, column }: CellPlace) {
      api.ensureIndexVisible(row)
      const id = readModel().columns[column]?.id
      if (id) api.ensureColumnVisible(id)
    },
    revealColumn: (id: string) => api.ensureColumnVisible(id),
    destroy: () => api.destroy(),
  }
}

export type GridView = ReturnType<typeof openGrid>
