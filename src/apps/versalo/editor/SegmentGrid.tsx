import { useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useEffect, useRef } from 'react'
import type { Segment } from '../records/segments.ts'

interface SegmentGridProps {
  segments: readonly Segment[]
  activeId: string | undefined
  /** In pixels: what is longer grows. */
  rowHeight: number
  fontSize: number
  children: (segment: Segment) => ReactNode
}

/** Rows of any height, of which those in view are drawn. The active one is brought into view. */
export function SegmentGrid({
  segments,
  activeId,
  rowHeight,
  fontSize,
  children,
}: SegmentGridProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: segments.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    getItemKey: (i) => segments[i]!.id,
    overscan: 8,
    // Whoever goes on sees what comes.
    scrollPaddingStart: rowHeight,
    scrollPaddingEnd: 2 * rowHeight,
  })
  const latest = useRef(segments)
  latest.current = segments
  useEffect(() => {
    const at = latest.current.findIndex(({ id }) => id === activeId)
    if (at >= 0) rows.scrollToIndex(at, { align: 'auto' })
  }, [activeId, rows])
  return (
    <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto" style={{ fontSize }}>
      <ul aria-label="Segments" className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => (
          <li
            key={key}
            ref={rows.measureElement}
            data-index={index}
            aria-posinset={index + 1}
            aria-setsize={segments.length}
            // What opens below the active row lies over the next ones.
            className="absolute inset-x-0 top-0 has-data-active:z-10"
            style={{ transform: `translateY(${start}px)` }}
          >
            {children(segments[index]!)}
          </li>
        ))}
      </ul>
    </div>
  )
}
