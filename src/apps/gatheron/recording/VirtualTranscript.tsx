/*
 * Draws a long transcript as a scrolling list in which just the rows near the view exist. The
 * virtualizer works out which rows those are and where they start, and corrects its guess of their
 * height once they are measured. Playback, copying and highlighting belong to the parent: it
 * passes positions in and gets clicks back through callbacks. When the active position reaches
 * another row, the list scrolls to it, except during a search.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { Check, Copy, Highlighter, User } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { HighlightMatch } from '#core/ui/HighlightMatch.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeLength } from '../parts/length.ts'
import type { TranscriptSegment } from '../records/transcripts.ts'

interface VirtualTranscriptProps {
  /** Those that are shown. */
  segments: readonly TranscriptSegment[]
  /**
   * Any text here stops the list from following playback. It doesn't filter: the parent passes
   * `segments` as they should appear, and the query merely marks matches.
   */
  searchQuery: string
  /**
   * Keyed by the speaker's name as it stands in the segment.
   */
  speakerColors: ReadonlyMap<string, string>
  /** By its place in the whole text: what is being played. */
  activePosition: number | undefined
  /**
   * The row at this position shows a tick in place of the copy icon. Like `activePosition`, it is
   * compared with a segment's `position`, not with its row.
   */
  copiedPosition: number | undefined
  /** The colour of what somebody highlighted. */
  markOf: (segment: TranscriptSegment) => string | undefined
  onSeek: (seconds: number) => void
  onCopy: (segment: TranscriptSegment) => void
  /**
   * Left out, the rows have no highlight button.
   */
  onHighlight?: (segment: TranscriptSegment) => void
}

/** What was said, however long the meeting: only what is in view is drawn. */
export function VirtualTranscript(props: VirtualTranscriptProps) {
  const {
    segments,
    searchQuery,
    speakerColors,
    activePosition,
    copiedPosition,
    markOf,
    onSeek,
    onCopy,
    onHighlight,
  } = props
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useVirtualizer({
    count: segments.length,
    // A function, because the element doesn't exist yet during the first render.
    getScrollElement: () => scroller.current,
    // Pixels assumed for a row until it has been measured. 100 unmeasured rows make the list 8000
    // pixels high, and the height settles as real sizes come in.
    estimateSize: () => 80,
    overscan: 10,
    // Measured heights are remembered by key. With the id, a height stays with its segment when a
    // different selection moves it to another row; the bare index would hand it to whatever comes
    // to stand there.
    getItemKey: (i) => segments[i]?.id ?? i,
  })
  // A position counts in the whole text, a row only among those shown. If the segments at
  // positions 4, 9 and 12 are shown and 9 is playing, the row is 1. Without a match, or during a
  // search, it is -1 and nothing scrolls.
  const activeRow = searchQuery
    ? -1
    : segments.findIndex(({ position }) => position === activePosition)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows what is played, and nothing else.
  useEffect(() => {
    // `auto` leaves the list alone if the row is already in view. As the effect hangs on the row
    // alone, a reader who scrolls away isn't pulled back until another segment plays.
    if (activeRow >= 0) rows.scrollToIndex(activeRow, { align: 'auto' })
  }, [activeRow])
  return (
    <div ref={scroller} className="h-[min(36rem,62vh)] overflow-y-auto rounded-lg border bg-card">
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, key, start }) => {
          // The virtualizer counts `segments.length` rows, so its index always has a segment.
          const segment = segments[index]!
          const { position, speaker, start_time, text, confidence } = segment
          // Each row lies at the top and is pushed down by `start`. `data-index` tells
          // `measureElement` which row it is measuring, so the two belong together. A confidence
          // of 0.69 is marked as low, 0.7 isn't, and null says nothing.
          return (
            // biome-ignore lint/a11y/noStaticElementInteractions: its time does the same by keyboard.
            // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
            <div
              key={key}
              ref={rows.measureElement}
              data-index={index}
              onClick={() => onSeek(start_time)}
              style={{
                transform: `translateY(${start}px)`,
                borderLeftColor: markOf(segment),
              }}
              className={cn(
                'group/segment border-l-4 border-l-transparent absolute inset-x-0 top-0 cursor-pointer px-4 py-2.5 hover:bg-muted',
                position === activePosition && 'bg-primary-tint',
              )}
            >
              <div className="flex items-center gap-2">
                <button
                  type="button"
                  className="finger-room font-mono text-primary text-xs"
                  onClick={(event) => {
                    // The row around it seeks on a click as well; without this, one press would
                    // seek twice.
                    event.stopPropagation()
                    onSeek(start_time)
                  }}
                >
                  {writeLength(start_time)}
                </button>
                {speaker && (
                  <Badge>
                    <User
                      aria-hidden
                      className="size-3"
                      style={{ color: speakerColors.get(speaker) }}
                    />
                    <span className="truncate">{speaker}</span>
                  </Badge>
                )}
                {confidence !== null && confidence < 0.7 && (
                  <span className="text-warning text-xs">low confidence</span>
                )}
                <span className="ml-auto flex not-group-hover/segment:out-of-sight">
                  {onHighlight && (
                    <IconButton
                      icon={Highlighter}
                      label="Highlight"
                      size="icon-sm"
                      onClick={(event) => {
                        // Otherwise the click would reach the row and move playback, too.
                        event.stopPropagation()
                        onHighlight(segment)
                      }}
                    />
                  )}
                  <IconButton
                    icon={position === copiedPosition ? Check : Copy}
                    label="Copy"
                    size="icon-sm"
                    onClick={(event) => {
                      event.stopPropagation()
                      onCopy(segment)
                    }}
                  />
                </span>
              </div>
              <p dir="auto" className="mt-0.5">
                <HighlightMatch text={text} query={searchQuery.trim()} />
              </p>
            </div>
          )
        })}
      </div>
    </div>
  )
}
