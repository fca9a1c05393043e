/*
 * Lists the active segment with its neighbours on both sides, each a button that jumps there. The
 * active one is found by id in the list handed in, a window of size rows is cut around it, and the
 * lines above and below tell how many segments lie outside. The caller must pass the unfiltered
 * list of the file, since the neighbours are taken by position.
 */
import { cn } from '#core/ui/cn.ts'
import { statusLook } from '../parts/statuses.ts'
import type { Segment } from '../records/segments.ts'

interface ContextPanelProps {
  segments: readonly Segment[]
  active: Segment
  onGoTo: (segment: Segment) => void
  size?: number
}

const cut = (text: string) => (text.length > 100 ? `${text.slice(0, 100)}…` : text)

/** What stands around a segment in its file, whatever the list is filtered by. */
export function ContextPanel({ segments, active, onGoTo, size = 5 }: ContextPanelProps) {
  // The segment is sought by id because the active object need not be the same instance as the one
  // in the list. If it is not there, nothing can be shown around it.
  const at = segments.findIndex(({ id }) => id === active.id)
  if (at < 0) return null
  // The window is clamped at both ends and not shifted, so it is shorter near them. With 20
  // segments, the active one at index 2 and size 5, first is 0 and last is 7: eight rows, nothing
  // above and 19 - 7 = 12 more below. As an index from zero, first is also the number of rows
  // above.
  const first = Math.max(0, at - size)
  const last = Math.min(segments.length - 1, at + size)
  return (
    <section>
      <h2 className="mb-1.5 font-medium">Context</h2>
      {first > 0 && <p className="text-muted-foreground text-xs">↑ {first} more above</p>}
      <ol className="flex flex-col">
        {segments.slice(first, last + 1).map((segment, i) => {
          // The index within the slice is turned back into one of the full list. A jump in the
          // numbers, say from 7 to 9, puts a ¶ between the rows. The first row shown has no
          // predecessor here and so gets no mark.
          const before = i > 0 && segments[first + i - 1]
          const { id, segment_number, source_text, target_text, status, match_percent } = segment
          return (
            <li key={id}>
              {before && segment_number - before.segment_number > 1 && (
                <p className="border-b text-center text-muted-foreground text-xs">¶</p>
              )}
              <button
                type="button"
                aria-current={id === active.id}
                onClick={() => onGoTo(segment)}
                className={cn(
                  'block w-full rounded-sm px-1.5 py-1 text-left hover:bg-accent',
                  id === active.id && 'bg-primary-tint',
                )}
              >
                <span className="flex items-center gap-1.5 text-muted-foreground text-xs tabular-nums">
                  <span
                    aria-hidden
                    className={cn('size-1.5 rounded-full', statusLook(status).color)}
                  />
                  {segment_number}
                  {status === 'locked' && ' 🔒'}
                  {match_percent > 0 && ` ${match_percent}%`}
                </span>
                {cut(source_text)}
                {target_text.trim() && (
                  <span className="block text-muted-foreground">{cut(target_text)}</span>
                )}
              </button>
            </li>
          )
        })}
      </ol>
      {last < segments.length - 1 && (
        <p className="text-muted-foreground text-xs">↓ {segments.length - 1 - last} more below</p>
      )}
    </section>
  )
}
