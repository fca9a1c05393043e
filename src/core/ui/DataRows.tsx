import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect } from 'react'
import { DataRow, type RowLook } from './DataRow.tsx'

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
  ...look
}: DataRowsProps<Row>) {
  const virtual = rows.length >= virtualFrom
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan: 12,
    enabled: virtual,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the height of a row only then.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight])
  const shown = virtualizer.getVirtualItems()
  const first = virtual ? (shown[0]?.index ?? 0) : 0
  const end = virtual ? (shown.at(-1)?.index ?? -1) + 1 : rows.length

  return (
    <>
      <Spacer height={first * rowHeight} />
      {rows.slice(first, end).map((row, i) => {
        const id = ids[first + i]!
        return (
          <DataRow
            key={id}
            {...look}
            className={rowClass?.(row)}
            domId={tableId + id}
            index={first + i}
            row={row}
            selected={selected.has(id)}
            active={id === activeId}
            menuOpen={menuOpen && id === activeId}
          />
        )
      })}
      <Spacer height={(rows.length - end) * rowHeight} />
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
