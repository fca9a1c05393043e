/*
 * Draws a compact list in which each row is one button that opens its recording in the library.
 * Rows appear in the order and number given, so sorting, cutting and the case of an empty list are
 * up to the caller. The line below each title joins only those details that have a value.
 */
import { AudioLines, Loader, Star } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { writeLength } from '../parts/length.ts'
import { RecordingStatus } from '../parts/RecordingStatus.tsx'
import { isWorking, type MeetingRecording } from '../records/recordings.ts'

/** A few recordings in short. The library has the table of all. */
export function RecordingRows({ recordings }: { recordings: readonly MeetingRecording[] }) {
  const { open } = useFrame()
  // One moment for all rows, so their ages are measured alike. It is taken at each render, and the
  // ages stand still in between.
  const now = new Date()
  return (
    <ul className="divide-y rounded-lg border bg-card">
      {recordings.map((recording) => {
        // A length of null or 0 and a size of 0 are filtered out before joining, so no separator
        // is left over. If both are missing, the age stands alone.
        const { id, title, is_starred, created_at, duration_seconds, file_size, status } = recording
        // Kept under a capitalised name, because JSX reads a lowercase tag as an HTML element.
        const Icon = isWorking(recording) ? Loader : AudioLines
        return (
          <li key={id}>
            <button
              type="button"
              onClick={() => open(`library/${id}`)}
              className="flex min-h-14 w-full items-center gap-3 px-4 py-2 text-left hover:bg-accent"
            >
              <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <span className="min-w-0 flex-1">
                <span className="flex items-center gap-1.5">
                  <span dir="auto" className="truncate font-medium">
                    {title}
                  </span>
                  {is_starred && (
                    <Star
                      aria-label="Starred"
                      className="size-3.5 shrink-0 fill-warning text-warning"
                    />
                  )}
                </span>
                <span className="block truncate text-muted-foreground text-xs">
                  {[
                    timeAgo(created_at, now),
                    duration_seconds && writeLength(duration_seconds),
                    file_size > 0 && formatFileSize(file_size),
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </span>
              </span>
              <RecordingStatus status={status} />
            </button>
          </li>
        )
      })}
    </ul>
  )
}
