import { useVirtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { useTextScale } from '#core/ui/useTextScale.ts'
import type { MatchSuggestion } from '#lib/banking/reconcile/scoreBankMatch.ts'
import { MatchLineRow, rowHeight as usualHeight } from './MatchLineRow.tsx'
import type { Posting } from './reconciliationDesk.ts'

interface MatchLineListProps<Line extends Posting> {
  label: string
  lines: readonly Line[]
  money: (amount: number) => string
  selectedId: string | undefined
  onSelect: (line: Line) => void
  /** Enter on a line. */
  onAct: (line: Line) => void
  /** Makes rows tickable: a press or Space. */
  onTick?: (line: Line) => void
  /** What the books know of each line. */
  matches?: ReadonlyMap<string, MatchSuggestion | undefined>
  /** Counts up when the list shall take the focus, since what had it is gone. */
  focusCall: number
  empty: ReactNode
}

/** Any number of lines, of which those in view are drawn. Arrows move, Enter acts. */
export function MatchLineList<Line extends Posting>({
  label,
  lines,
  money,
  selectedId,
  onSelect,
  onAct,
  onTick,
  matches,
  focusCall,
  empty,
}: MatchLineListProps<Line>) {
  const scroller = useRef<HTMLDivElement>(null)
  const rowHeight = usualHeight * useTextScale()
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: 8,
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks for the height of a row only then.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight])
  const current = Math.max(
    0,
    lines.findIndex(({ id }) => id === selectedId),
  )
  const focusRow = (index: number) => {
    virtualizer.scrollToIndex(index)
    requestAnimationFrame(() =>
      scroller.current
        ?.querySelector<HTMLElement>(`[data-index="${index}"]`)
        ?.focus({ preventScroll: true }),
    )
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a call moves the focus here.
  useEffect(() => {
    if (focusCall > 0) focusRow(current)
  }, [focusCall])

  const followKey = (event: KeyboardEvent) => {
    const line = lines[current]
    if (!line || event.ctrlKey || event.metaKey || event.altKey) return
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: 8,
      PageUp: -8,
      Home: -lines.length,
      End: lines.length,
    }
    const step = steps[event.key]
    if (step !== undefined) {
      const next = Math.min(Math.max(current + step, 0), lines.length - 1)
      onSelect(lines[next]!)
      focusRow(next)
    } else if (event.key === 'Enter') onAct(line)
    else if (event.key === ' ' && onTick) onTick(line)
    else return
    event.preventDefault()
  }

  return (
    <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto">
      {lines.length === 0 ? (
        empty
      ) : (
        <div
          role="listbox"
          aria-label={label}
          aria-multiselectable={onTick !== undefined}
          tabIndex={-1}
          className="relative outline-none"
          style={{ height: virtualizer.getTotalSize() }}
          onKeyDown={followKey}
          onClick={({ target }) => {
            const row = (target as Element).closest<HTMLElement>('[data-index]')
            const line = lines[Number(row?.dataset.index)]
            if (!line) return
            onSelect(line)
            onTick?.(line)
            row?.focus({ preventScroll: true })
          }}
        >
          {virtualizer.getVirtualItems().map(({ index }) => {
            const line = lines[index]
            return (
              line && (
                <MatchLineRow
                  key={line.id}
                  index={index}
                  line={line}
                  money={money}
                  isSelected={line.id === selectedId}
                  isCurrent={index === current}
                  match={matches && (matches.get(line.id) ?? null)}
                  {...(onTick && { isTicked: line.is_reconciled })}
                />
              )
            )
          })}
        </div>
      )}
    </div>
  )
}
