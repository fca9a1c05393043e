import { useVirtualizer } from '@tanstack/react-virtual'
import { Fragment, useLayoutEffect } from 'react'
import { DataRow, type RowLook } from './DataRow.tsx'
import type { GroupHeads } from './rowGroups.ts'

/** Below this all rows are drawn, which keeps the browser's own search and print useful. */
const virtualFrom = 100

interface DataRowsProps<Row> extends RowLook<Row> {
  rows: readonly Row[]
  ids: readonly string[]
  scroller: HTMLElement | null
  rowHeight: number
  tableId: string
  selected: ReadonlySet<string>
  activeId: string | undefined
  /** Whether the active row's menu is open. */
  menuOpen: boolean
  rowClass?: (row: Row) => string | undefined
  heads: GroupHeads
  /** Called before the rows are seen. */
  onDrawn: () => void
}

/** The rows in view, between two spacers for the others. Scrolling draws nothing but this. */
export function DataRows<Row>({
  rows,
  ids,
  scroller,
  rowHeight,
  tableId,
  selected,
  activeId,
  menuOpen,
  rowClass,
  heads,
  onDrawn,
  ...look
}: DataRowsProps<Row>) {
  const virtual = rows.length >= virtualFrom
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    // A group's head belongs to its first row.
    estimateSize: (index) => (heads.has(index) ? 2 : 1) * rowHeight,
    overscan: 12,
    enabled: virtual,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the height of a row only then.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight, heads])
  useLayoutEffect(onDrawn)
  const shown = virtualizer.getVirtualItems()
  const first = virtual ? (shown[0]?.index ?? 0) : 0
  const end = virtual ? (shown.at(-1)?.index ?? -1) + 1 : rows.length

  return (
    <>
      <Spacer height={virtual ? (shown[0]?.start ?? 0) : 0} />
      {rows.slice(first, end).map((row, i) => {
        const id = ids[first + i]!
        const head = heads.get(first + i)
        return (
          <Fragment key={id}>
            {head !== undefined && (
              <tr className="bg-muted">
                <th
                  colSpan={look.columns.length + Number(look.selectable) + Number(look.hasEnd)}
                  scope="rowgroup"
                  className="h-9 border-b px-3 text-left font-medium"
                >
                  <div className="sticky left-3 w-fit max-w-full truncate">{head}</div>
                </th>
              </tr>
            )}
            <DataRow
              {...look}
              className={rowClass?.(row)}
              domId={tableId + id}
              index={first + i}
              row={row}
              selected={selected.has(id)}
              active={id === activeId}
              menuOpen={menuOpen && id === activeId}
            />
          </Fragment>
        )
      })}
      <Spacer height={virtual ? virtualizer.getTotalSize() - (shown.at(-1)?.end ?? 0) : 0} />
    </>
  )
}

function Spacer({ height }: { height: number }) {
  if (height <= 0) return null
  return (
    <tr aria-hidden>
      <td style={{ height }} />
    </tr>
  )
}
