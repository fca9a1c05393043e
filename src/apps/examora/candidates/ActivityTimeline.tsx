/*
 * Draws a candidate's assessment history as a list of events with icon, time and text.
 * `activityOf` turns the history into events, and the table of looks gives each one its icon and
 * colour by type. Nothing is sorted here, so the order is the one `activityOf` returns.
 */
import {
  CalendarX,
  CircleCheck,
  CirclePlay,
  Flag,
  History,
  Send,
  ThumbsDown,
  ThumbsUp,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import { useNotation } from '#core/ui/notation.ts'
import { type ActivityEvent, type AssessmentHistoryEntry, activityOf } from './activity.ts'

/**
 * Keyed by the event type, so the type check fails if a new type of event is added without a look.
 * The lookup below can therefore do without a fallback.
 */
const looks: Record<ActivityEvent['type'], { icon: Icon; color: string }> = {
  sent: { icon: Send, color: '#3b82f6' },
  started: { icon: CirclePlay, color: '#f59e0b' },
  flagged: { icon: Flag, color: '#ef4444' },
  completed: { icon: CircleCheck, color: '#10b981' },
  passed: { icon: ThumbsUp, color: '#059669' },
  failed: { icon: ThumbsDown, color: '#f87171' },
  expired: { icon: CalendarX, color: 'var(--muted-foreground)' },
}

export function ActivityTimeline({ history }: { history: readonly AssessmentHistoryEntry[] }) {
  const { shortMoment } = useNotation()
  // The check for emptiness looks at the events and not at the history, as entries need not be
  // what is shown.
  const events = activityOf(history)
  if (events.length === 0) {
    return (
      <p className="flex items-center gap-2 text-muted-foreground">
        <History aria-hidden className="size-4" /> No activity yet
      </p>
    )
  }
  return (
    <ol className="flex flex-col gap-3.5">
      {events.map(({ id, type, label, description, timestamp, meta }) => {
        // Renamed with a capital letter because JSX takes a lowercase tag for an HTML element. The
        // colour is set on the span around it, and the icon draws its lines in the text colour it
        // inherits.
        const { icon: Mark, color } = looks[type]
        return (
          <li key={id} className="flex gap-3">
            <span className="mt-0.5 shrink-0" style={{ color }}>
              <Mark aria-hidden className="size-4" />
            </span>
            <span className="min-w-0 flex-1">
              <span className="flex justify-between gap-3">
                <span className="font-medium">{label}</span>
                <time className="shrink-0 text-muted-foreground text-xs" dateTime={timestamp}>
                  {shortMoment(timestamp)}
                </time>
              </span>
              <span className="block truncate text-muted-foreground">{description}</span>
              {meta && <span className="block text-xs">{meta}</span>}
            </span>
          </li>
        )
      })}
    </ol>
  )
}
