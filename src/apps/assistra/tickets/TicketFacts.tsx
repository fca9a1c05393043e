/*
 * Shows a ticket's properties in a side column and lets those who may edit change them. Each
 * change goes as a small partial through update, and the fields show what the ticket prop then
 * says; only tags keep a draft of their own while they are typed. An unassigned ticket can also be
 * given to an agent by the routing rules, which weigh it against how many tickets each agent has.
 * Below come panels for the customer, custom fields, watchers, time and links, some fed by hooks
 * called here with the ticket's id.
 */
import { CircleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { mergeTags } from '#lib/support/actions.ts'
import { nextDeadline, statusWords, ticketPriorities, ticketStatuses } from '#lib/support/ticket.ts'
import { isNobodys } from '#lib/support/ticketList.ts'
import { TagField } from '../parts/TagField.tsx'
import { useNow } from '../parts/useNow.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useTicketCustomFields, useTicketWatchers } from '../records/aroundTicket.ts'
import { useHelpdesk } from '../records/desk.ts'
import { useRoutingRules } from '../records/rules.ts'
import { type Ticket, type TicketChange, useTickets } from '../records/tickets.ts'
import { CustomerCard } from './CustomerCard.tsx'
import { CustomFieldsPanel } from './CustomFieldsPanel.tsx'
import { LinksPanel } from './LinksPanel.tsx'
import { SnoozePicker } from './SnoozePicker.tsx'
import { TimePanel } from './TimePanel.tsx'
import { WatchersPanel } from './WatchersPanel.tsx'
import { writeWholeMoment } from './writeWholeMoment.ts'

interface TicketFactsProps {
  ticket: Ticket
  /**
   * Gets only the fields that change, so that two edits soon after each other don't overwrite one
   * another's values. Most callers here don't wait for it.
   */
  update: (change: TicketChange) => Promise<unknown>
  className?: string
}

/**
 * Label on the left in a column of fixed width, so the values of all rows line up.
 */
const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="grid grid-cols-[4.5rem_minmax(0,1fr)] items-center gap-2">
    <span className="text-muted-foreground text-xs">{label}</span>
    {children}
  </div>
)

/** All that is known of a ticket beside its conversation. */
export function TicketFacts({ ticket, update, className }: TicketFactsProps) {
  const { canEdit } = useHelpdesk()
  const { id, status, priority, assignee_id, tags, snoozed_until } = ticket
  const { ai_category, ai_sentiment, satisfaction_rating } = ticket
  const { answering, answeringIds } = useHelpdeskAgents()
  const { tickets } = useTickets()
  const { rules, routeTicket } = useRoutingRules()
  const { watchers, isWatching, isLoading, toggleWatch } = useTicketWatchers(id)
  const fields = useTicketCustomFields(id)
  // Depends on who answers at present as well as on the ticket. When true, the agent field shows
  // "Unassigned" whatever assignee_id holds, and the rules may be asked if one of them is active.
  const isFree = isNobodys(ticket, answeringIds)

  const route = async () => {
    // Counts how many tickets each agent has in hand, leaving out unassigned and resolved ones.
    // With two open and one resolved for A and one open for B it becomes A: 2, B: 1. An agent
    // without any has no entry at all, not a zero.
    const counts: Record<string, number> = {}
    for (const each of tickets) {
      if (each.assignee_id && each.status !== 'resolved') {
        counts[each.assignee_id] = (counts[each.assignee_id] ?? 0) + 1
      }
    }
    // Only chooses; the ticket changes with the update below. An empty answer means that no rule
    // fits, and that is said aloud, since otherwise the press would seem to do nothing.
    const agent = await routeTicket(ticket, counts)
    if (agent) await update({ assignee_id: agent })
    else toast.info('No rule chooses anybody for this ticket')
  }

  return (
    <aside
      aria-label="Details"
      className={cn('flex min-h-0 flex-col gap-5 overflow-y-auto px-3 py-3', className)}
    >
      <div className="flex flex-col gap-2">
        <Fact label="Status">
          <Select
            size="sm"
            aria-label="Status"
            disabled={!canEdit}
            value={status}
            onValueChange={(next) => void update({ status: next })}
            options={ticketStatuses.map((value) => ({ value, label: statusWords(value) }))}
          />
        </Fact>
        <Fact label="Priority">
          <Select
            size="sm"
            aria-label="Priority"
            disabled={!canEdit}
            value={priority}
            onValueChange={(next) => void update({ priority: next })}
            options={ticketPriorities.map((value) => ({ value, label: statusWords(value) }))}
          />
        </Fact>
        <Fact label="Agent">
          <Select
            size="sm"
            aria-label="Agent"
            disabled={!canEdit}
            value={isFree ? 'nobody' : assignee_id}
            onValueChange={(next) => void update({ assignee_id: next === 'nobody' ? null : next })}
            options={[
              { value: 'nobody', label: 'Unassigned' },
              ...answering.map(({ user_id, display_name }) => ({
                value: user_id,
                label: display_name,
              })),
            ]}
          />
        </Fact>
        {isFree && canEdit && rules.some(({ is_active }) => is_active) && (
          <Button variant="link" size="sm" className="h-5 justify-end px-0" onClick={route}>
            Choose by the rules
          </Button>
        )}
        <Fact label="Tags">
          {canEdit ? (
            <TagsOf tags={tags} onChange={(next) => void update({ tags: next })} />
          ) : (
            <span>{tags.join(', ') || 'None'}</span>
          )}
        </Fact>
        <Deadline ticket={ticket} />
        {(ai_category || ai_sentiment) && (
          <Fact label="About">
            <span title="As the AI reads it" className="truncate">
              {[ai_category, ai_sentiment].filter(Boolean).join(' · ')}
            </span>
          </Fact>
        )}
        {satisfaction_rating !== null && (
          <Fact label="Rated">
            <span>{satisfaction_rating} of 5</span>
          </Fact>
        )}
        {canEdit && (
          <div className="flex justify-end">
            <SnoozePicker
              snoozedUntil={snoozed_until}
              onSnooze={(moment) => void update({ snoozed_until: moment.toISOString() })}
              onUnsnooze={() => void update({ snoozed_until: null })}
            />
          </div>
        )}
      </div>
      <CustomerCard ticket={ticket} update={update} />
      <CustomFieldsPanel
        fields={fields.fields}
        valueMap={fields.valueMap}
        onSetValue={(field_id, value) => fields.setValue({ field_id, value })}
        onCreateField={fields.createField}
        onDeleteField={fields.deleteField}
      />
      <WatchersPanel
        watchers={watchers}
        isWatching={isWatching}
        isLoading={isLoading}
        onToggle={toggleWatch}
      />
      <TimePanel ticketId={id} />
      <LinksPanel ticket={ticket} />
    </aside>
  )
}

/** Tags are stored when the field is left, not with each letter. What colleagues changed meanwhile stays. */
function TagsOf({
  tags,
  onChange,
}: {
  tags: readonly string[]
  onChange: (tags: string[]) => void
}) {
  // Undefined while nobody has typed, and then the field follows the ticket. The first change also
  // keeps the tags as they were at that time in seen; later changes renew typed but not seen.
  const [draft, setDraft] = useState<{ typed: string[]; seen: readonly string[] }>()
  return (
    <TagField
      aria-label="Tags"
      className="h-7"
      value={draft?.typed ?? tags}
      placeholder="None"
      onChange={(typed) => setDraft({ typed, seen: draft?.seen ?? tags })}
      onBlur={() => {
        // Leaving the field without a change stores nothing.
        if (!draft) return
        // From the next render the field shows the ticket's tags again. The draft variable of this
        // render still holds what was typed, so the merge below can use it.
        setDraft(undefined)
        // Three lists are needed to tell whose change is whose. With seen "a", typed "a, b" and
        // the ticket now at "a, c", b was added here and c by somebody else; typed alone would
        // look as if c had been removed.
        const next = mergeTags(tags, draft)
        // Spares a request when the merge comes out as what is stored already. The order counts:
        // "a, b" and "b, a" are different.
        if (next.join() !== tags.join()) onChange(next)
      }}
    />
  )
}

/** How much time is left to answer or to solve it. */
function Deadline({ ticket }: { ticket: Ticket }) {
  // One clock for both the lateness and the words, so the two can't disagree at the edge.
  const now = useNow()
  const due = nextDeadline(ticket)
  // Without a next deadline the row mostly disappears. Only a ticket that is pending or on hold
  // and has a due time set gets a line, which explains why no countdown is shown.
  if (!due) {
    const { resolution_due, first_response_due } = ticket
    if (ticket.status !== 'pending' && ticket.status !== 'on_hold') return null
    if (!resolution_due && !first_response_due) return null
    return (
      <Fact label="Due">
        <span className="text-muted-foreground">The clock stands meanwhile</span>
      </Fact>
    )
  }
  // At the very moment it is due, a ticket is not yet late; one millisecond after, it is.
  const isLate = Date.parse(due) < now
  // It is an answer that is due only if none was given yet and the deadline is the one for the
  // first response. Once first_response_at is set, the same row reads "Solve".
  const what = !ticket.first_response_at && due === ticket.first_response_due ? 'Answer' : 'Solve'
  return (
    <Fact label={what}>
      <span
        title={writeWholeMoment(due)}
        className={cn('flex items-center gap-1', isLate && 'font-medium text-destructive')}
      >
        {isLate && <CircleAlert aria-hidden className="size-3.5" />}
        {isLate ? 'was due ' : ''}
        {timeAgo(due, new Date(now))}
      </span>
    </Fact>
  )
}
