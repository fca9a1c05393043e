/*
 * Lists a customer's events as links to the tickets they belong to, each with an icon and a line
 * of words chosen by the type of the event. The events show in the order they are given, cut to
 * the first few until the reader asks for all.
 */
import { CheckCheck, type LucideIcon, MessageSquare, Star, Ticket } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { TimelineEvent } from '#lib/support/contactHistory.ts'
import { useNow } from '../parts/useNow.ts'

/**
 * A Record over the event types, so a type added there does not compile until it has an icon here.
 */
const icons: Record<TimelineEvent['type'], LucideIcon> = {
  ticket_created: Ticket,
  resolved: CheckCheck,
  rated: Star,
  message: MessageSquare,
}

function wordsOf({ type, data }: TimelineEvent): string {
  // Checking type also narrows data, which is why each case can read fields that the others lack.
  switch (type) {
    case 'ticket_created':
      return data.subject
    case 'resolved':
      return `Resolved: ${data.subject}`
    case 'rated':
      return `Rated ${data.rating} of 5`
    case 'message':
      return `“${data.body.slice(0, 200)}”`
  }
}

interface ContactTimelineProps {
  events: readonly TimelineEvent[]
  /** How many show before somebody asks for all. */
  most: number
}

/** What one customer asked, said and thought of it. */
export function ContactTimeline({ events, most }: ContactTimelineProps) {
  // With most at 15 and 20 events, 15 show above a button for all 20; with 15 or fewer there is no
  // button. Nothing sets this back, so the list stays whole until it is unmounted.
  const [isWhole, setWhole] = useState(false)
  const now = new Date(useNow())
  return (
    <>
      <ul aria-label="History" className="flex flex-col gap-2 text-xs">
        {(isWhole ? events : events.slice(0, most)).map((event) => {
          const Icon = icons[event.type]
          return (
            <li key={event.id} className="flex gap-2">
              <Icon aria-hidden className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
              <span className="min-w-0 flex-1">
                <Link
                  to={`/assistra/tickets/${event.data.ticketId}`}
                  dir="auto"
                  className="wrap-anywhere line-clamp-2 hover:underline"
                >
                  {wordsOf(event)}
                </Link>
                <span className="text-muted-foreground">
                  #{event.data.ticket_number} · {timeAgo(event.date, now)}
                </span>
              </span>
            </li>
          )
        })}
      </ul>
      {events.length > most && !isWhole && (
        <Button variant="ghost" size="sm" className="w-fit" onClick={() => setWhole(true)}>
          Show all {events.length}
        </Button>
      )}
    </>
  )
}
