/*
 * Draws the file as a strip of small buttons, coloured by status, and leads to the segment behind
 * the one clicked. The marks come from minimapMarks, and each holds a position in the same
 * segments array, which is how a click finds its segment again for onGoTo.
 */
import { memo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { statusLook } from '../parts/statuses.ts'
import type { Segment } from '../records/segments.ts'
import { minimapMarks } from './minimapMarks.ts'

interface MinimapProps {
  segments: readonly Segment[]
  activeId: string | undefined
  bookmarked: ReadonlySet<string>
  onGoTo: (segment: Segment) => void
}

/** The whole file in one line, to see what is left and to go there. */
export const Minimap = memo(function Minimap({
  segments,
  activeId,
  bookmarked,
  onGoTo,
}: MinimapProps) {
  // This is -1 when no segment is active or the active one is not in the list, and it goes to
  // minimapMarks as it is.
  const at = segments.findIndex(({ id }) => id === activeId)
  const marks = minimapMarks(segments, at, bookmarked)
  if (marks.length === 0) return null
  return (
    <div
      className="flex h-5 shrink-0 items-center gap-px border-b px-3 max-sm:hidden"
      title="Segment minimap — click to navigate"
    >
      {marks.map((mark) => (
        <button
          key={mark.at}
          type="button"
          tabIndex={-1}
          title={`#${mark.at + 1} · ${mark.status}${mark.isBookmarked ? ' ★' : ''}`}
          aria-label={`Go to segment ${mark.at + 1}`}
          onClick={() => onGoTo(segments[mark.at]!)}
          className={cn(
            'min-w-0 flex-1 rounded-xs',
            statusLook(mark.status).color,
            mark.isActive ? 'h-3.5 ring-1 ring-ring' : 'h-2 opacity-60',
            mark.isBookmarked && 'outline outline-warning',
          )}
        />
      ))}
    </div>
  )
})
