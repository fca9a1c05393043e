/*
 * Shows the contact behind a ticket together with what that contact asked on other tickets. Two
 * queries keyed on the ticket's contact_id feed it, one for the contact and one for the history,
 * and they load and fail separately. The same dialog serves to edit the contact and to put another
 * in their place; only the second case changes the ticket, through update.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeftRight, Mail, Phone, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ContactDialog } from '../contacts/ContactDialog.tsx'
import { ContactTimeline } from '../contacts/ContactTimeline.tsx'
import { contactOf, loadContactHistory } from '../records/contacts.ts'
import { useHelpdesk } from '../records/desk.ts'
import type { Ticket, TicketChange } from '../records/tickets.ts'

interface CustomerCardProps {
  ticket: Ticket
  update: (change: TicketChange) => Promise<unknown>
}

/** Who asks, and what they asked before. */
export function CustomerCard({ ticket, update }: CustomerCardProps) {
  const { canEdit } = useHelpdesk()
  // Contact is undefined until the query has an answer. The text that nobody is known therefore
  // depends on a missing contact_id, not on a missing contact; otherwise it would flash up while a
  // known customer loads.
  const { data: contact } = useQuery(contactOf(ticket.contact_id))
  // The failure message needs an error and no data. When a later refetch fails, the history loaded
  // before stays on screen.
  const history = useQuery(loadContactHistory(ticket.contact_id))
  // Undefined keeps the dialog closed. 'this' opens it with the present contact, 'another' opens
  // it without one, both to replace a customer and to name a first one.
  const [edited, setEdited] = useState<'this' | 'another'>()
  // Leaves out events of the ticket being viewed, as the card is about earlier contact. Until the
  // history has loaded this is undefined rather than an empty list, and the remark about a first
  // question waits for a length of exactly 0. If all three loaded events belong to this ticket,
  // the remark appears.
  const events = history.data?.events.filter(({ data }) => data.ticketId !== ticket.id)
  return (
    <section aria-label="Customer" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Customer</h3>
        {canEdit && contact && (
          <IconButton
            icon={ArrowLeftRight}
            label="Somebody else asks"
            size="icon-sm"
            variant="ghost"
            onClick={() => setEdited('another')}
          />
        )}
      </div>
      {contact ? (
        <button
          type="button"
          disabled={!canEdit}
          onClick={() => setEdited('this')}
          className="-mx-1.5 flex items-start gap-2 rounded-md px-1.5 py-1 text-left transition-colors enabled:hover:bg-muted"
        >
          <Avatar name={contact.name} />
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium">{contact.name}</span>
            {contact.company && <span className="block truncate">{contact.company}</span>}
            {contact.email && (
              <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
                <Mail aria-hidden className="size-3 shrink-0" />
                <span className="truncate">{contact.email}</span>
              </span>
            )}
            {contact.phone && (
              <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
                <Phone aria-hidden className="size-3 shrink-0" />
                <span className="truncate">{contact.phone}</span>
              </span>
            )}
          </span>
        </button>
      ) : (
        !ticket.contact_id && (
          <p className="text-muted-foreground">
            Nobody knows who asked.
            {canEdit && (
              <Button
                variant="link"
                size="sm"
                className="px-1"
                onClick={() => setEdited('another')}
              >
                <UserPlus aria-hidden />
                Name them
              </Button>
            )}
          </p>
        )
      )}
      {contact?.notes && (
        <p className="whitespace-pre-wrap rounded-md bg-muted px-2 py-1.5 text-xs">
          {contact.notes}
        </p>
      )}
      {history.error && !history.data ? (
        <LoadFailure
          title="What they asked before could not be loaded."
          error={history.error}
          onRetry={history.refetch}
          className="py-3"
        />
      ) : (
        events && events.length > 0 && <ContactTimeline events={events} most={5} />
      )}
      {events?.length === 0 && (
        <p className="text-muted-foreground text-xs">This is their first question.</p>
      )}
      {edited && (
        <ContactDialog
          contact={(edited === 'this' && contact) || undefined}
          onSaved={(saved) => {
            // Editing the present contact gives back the same id, so the ticket needs no change. A
            // different id, or any id on a ticket that had no contact, is written to the ticket.
            if (saved.id !== ticket.contact_id) void update({ contact_id: saved.id })
          }}
          onClose={() => setEdited(undefined)}
        />
      )}
    </section>
  )
}
