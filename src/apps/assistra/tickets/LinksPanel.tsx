/*
 * Lists the tickets linked to this one and lets an editor add or remove links. A link is stored
 * once with a source and a target, and the wording depends on which end is being viewed. To add
 * one, LinkDialog turns a typed ticket number into a ticket id by a search and passes it to the
 * addLink of the panel's hook.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { queryClient } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useTicketLinks } from '../records/aroundTicket.ts'
import { useHelpdesk } from '../records/desk.ts'
import { foundTickets, type Ticket } from '../records/tickets.ts'

/** How a link reads from either end. */
const linkTypes: Record<string, { source: string; target: string }> = {
  related: { source: 'Related to', target: 'Related to' },
  duplicate: { source: 'Duplicate of', target: 'Duplicated by' },
  follow_up: { source: 'Follows up on', target: 'Followed up by' },
}

/** Other tickets that this one has to do with. */
export function LinksPanel({ ticket }: { ticket: Ticket }) {
  const { canEdit } = useHelpdesk()
  // A link is worded by comparing its source_ticket_id with this ticket. If #7 is the source of a
  // duplicate link to #12, then #7 reads "Duplicate of" and #12 reads "Duplicated by". A link_type
  // without an entry in linkTypes is shown as its raw text.
  const { links, addLink, removeLink } = useTicketLinks(ticket.id)
  const [isAdding, setAdding] = useState(false)
  return (
    <section aria-label="Linked tickets" className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">Linked tickets</h3>
        {canEdit && (
          <IconButton
            icon={Plus}
            label="Link a ticket"
            size="icon-sm"
            variant="ghost"
            onClick={() => setAdding(true)}
          />
        )}
      </div>
      {links.length === 0 && <p className="text-muted-foreground text-xs">None</p>}
      <ul className="flex flex-col gap-1 text-xs">
        {links.map(({ id, other, link_type, source_ticket_id }) => (
          <li key={id} className="group flex min-h-7 items-center gap-1.5">
            <span className="min-w-0 flex-1">
              <span className="text-muted-foreground">
                {linkTypes[link_type]?.[source_ticket_id === ticket.id ? 'source' : 'target'] ??
                  link_type}
              </span>{' '}
              {other && (
                <Link
                  to={`/assistra/tickets/${other.id}`}
                  className="text-primary underline-offset-2 hover:underline"
                >
                  #{other.ticket_number} {other.subject}
                </Link>
              )}
            </span>
            {canEdit && (
              <IconButton
                icon={X}
                label="Remove this link"
                size="icon-sm"
                variant="ghost"
                className="not-group-hover:out-of-sight"
                onClick={() => removeLink(id)}
              />
            )}
          </li>
        ))}
      </ul>
      {isAdding && <LinkDialog ticket={ticket} onAdd={addLink} onClose={() => setAdding(false)} />}
    </section>
  )
}

interface LinkDialogProps {
  ticket: Ticket
  onAdd: ReturnType<typeof useTicketLinks>['addLink']
  onClose: () => void
}

/**
 * Asks for the kind of link and a ticket number, then resolves the number before linking. The
 * kinds are offered in their source wording, because the present ticket is the one the sentence
 * starts from.
 */
function LinkDialog({ ticket, onAdd, onClose }: LinkDialogProps) {
  const [number, setNumber] = useState('')
  // Holds a key of linkTypes, which is passed on as linkType.
  const [type, setType] = useState('related')
  return (
    <FormDialog
      title="Link a ticket"
      submitLabel="Link"
      size="sm"
      canSubmit={number.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => {
        // Accepts the number with or without the sign: "#12" and " 12 " both give 12. Text such as
        // "abc" gives NaN.
        const wanted = Number(number.replace('#', '').trim())
        // NaN is replaced by 0, so the search text stays well formed: "#12" for 12 and "#0" for
        // "abc".
        const found = await queryClient.fetchQuery(
          foundTickets(ticket.workspace_id, `#${wanted || 0} `.trim()),
        )
        // The search result is not taken at its word; the number has to match exactly. NaN equals
        // nothing, itself included, so unreadable input ends up in the message below.
        const other = found.find((each) => each.ticket.ticket_number === wanted)
        // The key of the returned object is the name of the number field in this form. Returning
        // here also keeps onAdd from being called.
        if (!other) return { number: 'There is no ticket with this number.' }
        // Compared by id once the ticket is found, so that a ticket cannot be linked to itself
        // from here.
        if (other.ticket.id === ticket.id) return { number: 'This is the same ticket.' }
        await onAdd({ targetTicketId: other.ticket.id, linkType: type })
      }}
    >
      <Field label="This ticket is">
        <Select
          value={type}
          onValueChange={setType}
          options={Object.entries(linkTypes).map(([value, { source }]) => ({
            value,
            label: source,
          }))}
        />
      </Field>
      <Field label="Number of the other ticket" name="number">
        <Input value={number} onValueChange={setNumber} placeholder="#12" />
      </Field>
    </FormDialog>
  )
}
