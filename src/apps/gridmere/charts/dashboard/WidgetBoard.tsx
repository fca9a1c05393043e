import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { arrange, gridColumns, type WidgetGrid } from './arrange.ts'
import type { DashboardWidget } from './widgets.ts'

interface WidgetBoardProps {
  widgets: readonly DashboardWidget[]
  isEditing: boolean
  onChange: (widgets: DashboardWidget[]) => void
  /** `handle` is what the widget is moved by, while that is possible. */
  children: (widget: DashboardWidget, handle: WidgetHandle | undefined) => ReactNode
}

export interface WidgetHandle {
  onPointerDown: (event: PointerEvent) => void
  onKeyDown: (event: KeyboardEvent) => void
}

const rowHeight = 88
const gap = 12
/** Below this, widgets stand one below the other. */
const leastWidth = 560

const arrows: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

const sameGrid = (one: readonly DashboardWidget[], other: readonly DashboardWidget[]) =>
  JSON.stringify(one.map(({ grid }) => grid)) === JSON.stringify(other.map(({ grid }) => grid))

/** Widgets on a grid. They are moved by their handle and pulled at their corner; the others make room. */
export function WidgetBoard({ widgets, isEditing, onChange, children }: WidgetBoardProps) {
  const [board, setBoard] = useState<HTMLElement | null>(null)
  const width = useWidth(board)
  const [draft, setDraft] = useState<{ id: string; widgets: DashboardWidget[] }>()
  const drop = useRef<DashboardWidget[]>(undefined)
  const isStacked = width < leastWidth
  const column = (width + gap) / gridColumns
  const canMove = isEditing && !isStacked

  const change = (
    widget: DashboardWidget,
    part: 'move' | 'resize',
    right: number,
    down: number,
  ) => {
    const { x, y, w, h } = widget.grid
    const grid: Partial<WidgetGrid> =
      part === 'move'
        ? { x: x + right, y: y + down }
        : { w: Math.max(2, Math.min(w + right, gridColumns - x)), h: Math.max(1, h + down) }
    return arrange(widgets, widget.id, grid)
  }
  const press = (event: PointerEvent, widget: DashboardWidget, part: 'move' | 'resize') => {
    if (event.button !== 0) return
    event.preventDefault()
    const from = { x: event.clientX, y: event.clientY }
    const stop = new AbortController()
    const { signal } = stop
    drop.current = undefined
    const move = ({ clientX, clientY }: globalThis.PointerEvent) => {
      const right = Math.round((clientX - from.x) / column)
      const down = Math.round((clientY - from.y) / (rowHeight + gap))
      const next = change(widget, part, right, down)
      if (drop.current && sameGrid(drop.current, next)) return
      drop.current = next
      setDraft({ id: widget.id, widgets: next })
    }
    const end = (isKept: boolean) => {
      stop.abort()
      setDraft(undefined)
      if (isKept && drop.current && !sameGrid(drop.current, widgets)) onChange(drop.current)
    }
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', () => end(true), { signal })
    window.addEventListener('pointercancel', () => end(false), { signal })
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && end(false), { signal })
  }
  const followKeys = (event: KeyboardEvent, widget: DashboardWidget) => {
    const arrow = arrows[event.key]
    if (!arrow) return
    event.preventDefault()
    const next = change(widget, event.shiftKey ? 'resize' : 'move', ...arrow)
    if (!sameGrid(next, widgets)) onChange(next)
  }

  const shown = draft?.widgets ?? widgets
  const rows = Math.max(0, ...shown.map(({ grid }) => grid.y + grid.h))
  const stacked = [...shown].sort(
    (one, other) => one.grid.y - other.grid.y || one.grid.x - other.grid.x,
  )
  const placeOf = ({ x, y, w, h }: WidgetGrid) => ({
    left: x * column,
    top: y * (rowHeight + gap),
    width: w * column - gap,
    height: h * (rowHeight + gap) - gap,
  })
  return (
    <div
      ref={setBoard}
      style={isStacked ? undefined : { height: rows * (rowHeight + gap) }}
      className={cn('relative', isStacked && 'flex flex-col gap-3')}
    >
      {width > 0 &&
        (isStacked ? stacked : shown).map((widget) => (
          <section
            key={widget.id}
            aria-label={widget.title || 'Text'}
            style={
              isStacked ? { height: widget.grid.h * (rowHeight + gap) - gap } : placeOf(widget.grid)
            }
            className={cn(
              'group/widget',
              isStacked ? 'relative' : 'absolute',
              draft && 'transition-[left,top,width,height] duration-160',
              draft?.id === widget.id && 'z-10 rounded-lg shadow-popover ring-2 ring-primary',
            )}
          >
            {children(
              widget,
              canMove
                ? {
                    onPointerDown: (event) => press(event, widget, 'move'),
                    onKeyDown: (event) => followKeys(event, widget),
                  }
                : undefined,
            )}
            {canMove && (
              <span
                aria-hidden
                title="Resize"
                onPointerDown={(event) => press(event, widget, 'resize')}
                className="absolute right-0.5 bottom-0.5 size-4 cursor-se-resize after:absolute after:right-1 after:bottom-1 after:size-2 after:border-muted-foreground after:border-r-2 after:border-b-2"
              />
            )}
          </section>
        ))}
    </div>
  )
}
