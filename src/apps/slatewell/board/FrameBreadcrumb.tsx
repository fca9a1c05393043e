/*
 * Shows which frames enclose the middle of the view, as a trail of buttons that fit the view to a
 * frame or to the whole board.
 */
import { ChevronRight } from 'lucide-react'
import { useValue } from '#core/stage/value.ts'
import { cn } from '#core/ui/cn.ts'
import { readFilled } from '#lib/read.ts'
import { holds } from '#lib/shapes/box.ts'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'

/**
 * The title wins over the text, and "Frame" stands in when neither is filled. The result is cut to
 * 20 characters.
 */
export const frameTitle = ({ content }: Pick<BoardElement, 'content'>): string =>
  (readFilled(content.title) ?? readFilled(content.text) ?? 'Frame').slice(0, 20)

/** The frames around the middle of the view, from the outermost in. */
export function FrameBreadcrumb() {
  const board = useBoard()
  const { view } = board.stage
  // Subscribing to the view renders this again as it changes, which keeps the middle read below up
  // to date.
  const { zoom } = useValue(view)
  const middle = view.middle()
  // Larger area comes first: 800 × 600 stands before 200 × 100. `filter` returns a new array, so
  // sorting leaves the board's own list in order.
  const frames = board
    .lists()
    .elements.filter((element) => element.type === 'frame' && holds(element, middle))
    .sort((a, b) => b.width * b.height - a.width * a.height)
  // At a zoom of exactly 0.6 the trail is still shown.
  if (zoom < 0.6 || frames.length === 0) return null
  const place = 'max-w-40 truncate rounded px-1.5 py-0.5 hover:bg-accent'
  return (
    <nav
      aria-label="Frames"
      className="absolute top-3 left-1/2 z-10 flex max-w-[60%] -translate-x-1/2 items-center gap-0.5 rounded-lg border bg-popover px-1 py-0.5 text-xs shadow-popover"
    >
      <button
        type="button"
        title="Zoom to fit all"
        className={place}
        onClick={() => view.fit(board.lists().elements)}
      >
        Board
      </button>
      {frames.map((frame, i) => (
        <span key={frame.id} className="flex min-w-0 items-center gap-0.5">
          <ChevronRight aria-hidden className="size-3 shrink-0 text-muted-foreground" />
          <button
            type="button"
            title={`Navigate to ${frameTitle(frame)}`}
            className={cn(place, i === frames.length - 1 && 'font-medium text-primary')}
            onClick={() => view.fit([frame])}
          >
            {frameTitle(frame)}
          </button>
        </span>
      ))}
    </nav>
  )
}
