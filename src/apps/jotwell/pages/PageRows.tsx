import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { useTextScale } from '#core/ui/useTextScale.ts'
import { PageTreeRow } from './PageTreeRow.tsx'
import type { TreeLine } from './treeLines.ts'

interface PageRowsProps {
  lines: readonly TreeLine[]
  onUnfold?: (pageId: string) => void
  draggedId?: string
  /** Of favourites, whose places in the tree are elsewhere. */
  areShortcuts?: boolean
}

interface Place {
  scroller: HTMLElement
  /** How far below the beginning of what scrolls the list begins. */
  top: number
}

/** A list of any length somewhere in the sidebar, of which the rows in view are drawn. */
export function PageRows(props: PageRowsProps) {
  const rowHeight = 28 * useTextScale()
  const list = useRef<HTMLUListElement>(null)
  const [place, setPlace] = useState<Place>()
  const measure = useCallback(() => {
    const scroller = list.current?.closest<HTMLElement>('[data-scroller]')
    if (!list.current || !scroller) return
    const top = Math.round(
      list.current.getBoundingClientRect().top -
        scroller.getBoundingClientRect().top +
        scroller.scrollTop,
    )
    setPlace((held) => (held?.scroller === scroller && held.top === top ? held : { scroller, top }))
  }, [])
  // What stands above grows and shrinks with the tree, which draws this anew, or without it.
  useLayoutEffect(measure)
  const content = place?.scroller.firstElementChild
  useLayoutEffect(() => {
    if (!content) return
    const observer = new ResizeObserver(measure)
    observer.observe(content)
    return () => observer.disconnect()
  }, [content, measure])
  return (
    <ul ref={list} className="relative" style={{ height: props.lines.length * rowHeight }}>
      {place && <RowsInView {...props} {...place} rowHeight={rowHeight} />}
    </ul>
  )
}

interface RowsInViewProps extends PageRowsProps, Place {
  rowHeight: number
}

function RowsInView({
  lines,
  onUnfold,
  draggedId,
  areShortcuts,
  scroller,
  top,
  rowHeight,
}: RowsInViewProps) {
  // The row that somebody works with stays, wherever they scroll: it has the focus, a menu or a dialog.
  const [usedId, setUsedId] = useState<string>()
  const kept = lines.flatMap(({ page: { id } }, index) =>
    id === usedId || id === draggedId ? index : [],
  )
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller,
    scrollMargin: top,
    estimateSize: () => rowHeight,
    overscan: 10,
    rangeExtractor: (range) =>
      [...new Set([...kept, ...defaultRangeExtractor(range)])].sort((a, b) => a - b),
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the height of a row only then.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight])
  return virtualizer.getVirtualItems().map(({ index }) => {
    const { page, depth, isUnfolded, place, siblings } = lines[index]!
    return (
      // biome-ignore lint/a11y/useAriaPropsSupportedByRole: no list within a list tells the level, since not all rows are there.
      <li
        key={page.id}
        aria-level={depth + 1}
        aria-posinset={place}
        aria-setsize={siblings}
        onFocus={() => setUsedId(page.id)}
        className="absolute inset-x-0"
        style={{ top: index * rowHeight }}
      >
        <PageTreeRow
          page={page}
          depth={depth}
          isUnfolded={isUnfolded}
          onUnfold={onUnfold}
          isDragging={draggedId !== undefined}
          isShortcut={areShortcuts}
        />
      </li>
    )
  })
}
