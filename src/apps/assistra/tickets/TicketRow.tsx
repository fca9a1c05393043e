/*
 * Draws one ticket as a row of the list: status, number, priority and time marks on top, then the
 * subject, a search excerpt, the contact with the assignee, and tags. The row keeps no state; what
 * it shows comes in as props, and a click goes back through onOpen or onSelect with the ticket's
 * id. Since memo compares props by identity, a row is skipped only while its ticket, callbacks and
 * the other props stay the same, so a new callback or a new now draws it again.
 */
import { AlarmClock, CircleAlert } from 'lucide-react'
import { memo } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeShortMoment } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { isSnoozed, nextDeadline } from '#lib/support/ticket.ts'
import { TicketPriorityBadge, TicketStatusBadge } from '../parts/TicketBadges.tsx'
import type { Agent } from '../records/agents.ts'
import type { Ticket } from '../records/tickets.ts'

/**
 * The three flags are independent: a row can be open, selected and focused at once, and each adds
 * its own classes.
 */
interface TicketRowProps {
  ticket: Ticket
  isOpen: boolean
  isSelected: boolean
  isFocused: boolean
  assignee: Agent | undefined
  /**
   * Milliseconds since the epoch, as Date.parse gives them. Lateness, snoozing and the age of the
   * ticket are all measured against this one moment, so they can't disagree within a row.
   */
  now: number
  /** The words in which a search found it. */
  excerpt?: string | null
  onOpen: (id: string) => void
  /** Nothing where people can't act on several at once. */
  onSelect?: (id: string, isRange: boolean) => void
}

/** One ticket of the list. */
export const TicketRow = memo(function TicketRow({
  ticket,
  isOpen,
  isSelected,
  isFocused,
  assignee,
  now,
  excerpt,
  onOpen,
  onSelect,
}: TicketRowProps) {
  const { id, ticket_number, subject, status, priority, channel, tags, contact } = ticket
  const deadline = nextDeadline(ticket)
  // A ticket without a deadline isn't late. One due at exactly now isn't late yet, but is a
  // millisecond after; a date that can't be parsed gives NaN, and NaN < now is false, so it shows
  // no mark.
  const isLate = deadline !== undefined && Date.parse(deadline) < now
  // A plain click opens the ticket. With Cmd, Ctrl or Shift held it selects instead, but only
  // where onSelect is given; without it such a click opens the ticket, too. Of the tags just the
  // first three appear, each keyed by its text, so a ticket's tags need to differ from one
  // another.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the list takes the keys for its rows.
    // biome-ignore lint/a11y/noStaticElementInteractions: its place in the list has the role.
    <div
      data-ticket-row
      onClick={(event) =>
        onSelect && (event.metaKey || event.ctrlKey || event.shiftKey)
          ? onSelect(id, event.shiftKey)
          : onOpen(id)
      }
      className={cn(
        'group relative flex cursor-default gap-2 border-b py-2 pr-3 pl-3 transition-colors hover:bg-muted',
        isSelected && 'bg-selected hover:bg-selected',
        isOpen &&
          'bg-accent before:absolute before:inset-y-0 before:left-0 before:w-0.5 before:bg-primary hover:bg-accent',
        isFocused && 'ring-ring ring-inset group-focus-visible/list:ring-2',
      )}
    >
      {onSelect && (
        <span
          aria-hidden
          onClick={(event) => {
            // The box lies inside the row, so without this the click would go on to the row's own
            // handler: a plain one would open the ticket as well, and one with Shift would call
            // onSelect a second time.
            event.stopPropagation()
            // Here no key is needed to select. Shift asks for a range, as it does on the row.
            onSelect(id, event.shiftKey)
          }}
          className={cn(
            'mt-0.5 grid size-4 shrink-0 place-items-center rounded-sm border border-input bg-field text-2xs text-white',
            isSelected ? 'border-primary-fill bg-primary-fill' : 'not-group-hover:out-of-sight',
          )}
        >
          {isSelected && '✓'}
        </span>
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex min-w-0 flex-wrap items-center gap-1.5 text-xs">
          <TicketStatusBadge status={status} />
          <span className="text-muted-foreground tabular-nums">#{ticket_number}</span>
          <TicketPriorityBadge priority={priority} />
          {channel !== 'email' && (
            <span className="text-2xs text-muted-foreground uppercase">{channel}</span>
          )}
          {isSnoozed(ticket, now) && ticket.snoozed_until && (
            <span className="flex items-center gap-1 text-muted-foreground">
              <AlarmClock aria-hidden className="size-3" />
              <span className="sr-only">Snoozed until</span>
              {writeShortMoment(ticket.snoozed_until)}
            </span>
          )}
          {isLate && (
            <span className="ml-auto flex items-center gap-1 font-medium text-destructive">
              <CircleAlert aria-hidden className="size-3" />
              Late
            </span>
          )}
        </div>
        <p dir="auto" className={cn('truncate', ticket.waiting_since && 'font-medium')}>
          {subject}
        </p>
        {excerpt && <p className="line-clamp-2 text-muted-foreground text-xs">…{excerpt}</p>}
        <div className="flex h-5 items-center gap-2 text-muted-foreground text-xs">
          <span className="min-w-0 flex-1 truncate">
            <bdi>{contact?.name ?? 'Unknown contact'}</bdi> ·{' '}
            {timeAgo(ticket.created_at, new Date(now))}
          </span>
          {assignee && (
            <span title={assignee.display_name} className="flex">
              <Avatar
                name={assignee.display_name.charAt(0)}
                src={assignee.avatar_url}
                className="size-5"
              />
              <span className="sr-only">{assignee.display_name}</span>
            </span>
          )}
        </div>
        {tags.length > 0 && (
          <div className="flex flex-wrap gap-1">
            {tags.slice(0, 3).map((tag) => (
              <Badge key={tag} tone="outline">
                {tag}
              </Badge>
            ))}
          </div>
        )}
      </div>
    </div>
  )
})
