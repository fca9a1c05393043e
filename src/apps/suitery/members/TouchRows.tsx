/*
 * Renders rows as a list, in full when it is short and through a virtualizer when it is long. The
 * long form keeps the full scroll height on the list and places the visible rows absolutely within
 * it.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useState } from 'react'

/** From here on only the rows in view are drawn. */
const virtualFrom = 50
/**
 * A first guess in pixels, used until a row has been measured.
 */
const rowHeight = 72

interface TouchRowsProps<Row> {
  label: string
  rows: readonly Row[]
  rowId: (row: Row) => string
  children: (row: Row) => ReactNode
}

/** A list of cards for the finger. A long one scrolls in a box of its own. */
export function TouchRows<Row>({ label, rows, rowId, children }: TouchRowsProps<Row>) {
  // The box is state rather than a ref, so that its mounting renders again and hands the
  // virtualizer its scroll element.
  const [box, setBox] = useState<HTMLElement | null>(null)
  // 49 rows are drawn plainly, 50 are virtualized.
  const isLong = rows.length >= virtualFrom
  const virtualizer = useVirtualizer({
    count: rows.length,
    enabled: isLong,
    getScrollElement: () => box,
    estimateSize: () => rowHeight,
    overscan: 10,
  })
  if (!isLong) {
    return (
      <ul aria-label={label} className="flex flex-col gap-2">
        {rows.map((row) => (
          <li key={rowId(row)}>{children(row)}</li>
        ))}
      </ul>
    )
  }
  return (
    <div ref={setBox} className="h-125 shrink-0 overflow-y-auto contain-strict">
      <ul aria-label={label} className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          // The virtualizer counts by rows.length, so the index is in range. The row's data-index
          // tells measureElement which row it measures.
          const row = rows[index]!
          return (
            <li
              key={rowId(row)}
              ref={virtualizer.measureElement}
              data-index={index}
              aria-setsize={rows.length}
              aria-posinset={index + 1}
              className="absolute inset-x-0 pb-2"
              style={{ top: start }}
            >
              {children(row)}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
