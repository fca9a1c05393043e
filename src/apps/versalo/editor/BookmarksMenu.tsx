/*
 * Shows the number of bookmarked segments on a button and lists those segments in a popover, where
 * a click takes the user to one. The bookmarks belong to the parent: this component reads the set
 * of ids and reports jumps and clearing through callbacks, while its own state is just whether the
 * popover is open. The count on the button comes from the set, but the rows come from the
 * segments, so they appear in file order and not in the order of marking.
 */
import { Bookmark } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { Segment } from '../records/segments.ts'

interface BookmarksMenuProps {
  segments: readonly Segment[]
  bookmarked: ReadonlySet<string>
  onGoTo: (segment: Segment) => void
  onClearAll: () => void
}

export function BookmarksMenu({ segments, bookmarked, onGoTo, onClearAll }: BookmarksMenuProps) {
  const [isOpen, setOpen] = useState(false)
  // The filter runs over the whole file, so it is skipped while the popover is closed and the
  // button needs nothing but the size of the set. Opening sets the state, and the render that
  // follows fills the list.
  const marked = isOpen ? segments.filter(({ id }) => bookmarked.has(id)) : []
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      title="Bookmarks"
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" aria-label="Bookmarked segments">
          <Tooltip content="Bookmarked segments (Ctrl+B to toggle)">
            <span className="flex items-center gap-1">
              <Bookmark
                aria-hidden
                className={bookmarked.size ? 'fill-warning text-warning' : 'text-muted-foreground'}
              />
              {bookmarked.size > 0 && <span className="tabular-nums">{bookmarked.size}</span>}
            </span>
          </Tooltip>
        </Button>
      }
    >
      {bookmarked.size === 0 ? (
        <p className="text-muted-foreground">
          No bookmarked segments.
          <br />
          Press <Kbd keys="⌃B" /> to bookmark.
        </p>
      ) : (
        <>
          <ul className="max-h-80 overflow-y-auto">
            {marked.map((segment) => (
              <li key={segment.id}>
                <button
                  type="button"
                  className="block w-full rounded-sm px-2 py-1 text-left hover:bg-accent"
                  onClick={() => {
                    // The jump is handed to the parent first, then the popover closes itself,
                    // since a choice made in its content does not go through onOpenChange.
                    // Clearing all leaves it open, and the hint takes the place of the list once
                    // the set is empty.
                    onGoTo(segment)
                    setOpen(false)
                  }}
                >
                  <span className="block truncate">
                    <span className="text-muted-foreground">#{segment.segment_number}</span>{' '}
                    {segment.source_text}
                  </span>
                  {segment.target_text && (
                    <span className="block truncate text-muted-foreground">
                      {segment.target_text}
                    </span>
                  )}
                </button>
              </li>
            ))}
          </ul>
          <Button variant="ghost" size="sm" className="mt-1" onClick={onClearAll}>
            Clear all
          </Button>
        </>
      )}
    </Popover>
  )
}
