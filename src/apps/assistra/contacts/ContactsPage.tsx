/*
 * Lists the customers with a search, and opens dialogs to read their history or to add, edit and
 * delete them. The typed text goes through useSettled before it reaches the query that supplies
 * the rows. Two pieces of state decide which dialogs are open, and both can be set at once:
 * editing from the history opens the form while the history stays, and saving clears the history.
 * Whoever may not edit still gets the table and the histories, without the commands that change
 * anything.
 */
import { useQuery } from '@tanstack/react-query'
import { Contact as ContactIcon, Pencil, Plus, SearchX, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { textColumns } from '#core/ui/columns.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { confirmDelete } from '../parts/confirmDelete.ts'
import { CompactPriorityBadge, TicketStatusBadge } from '../parts/TicketBadges.tsx'
import { type Contact, loadContactHistory, useHelpdeskContacts } from '../records/contacts.ts'
import { useHelpdesk } from '../records/desk.ts'
import { ContactDialog } from './ContactDialog.tsx'
import { ContactTimeline } from './ContactTimeline.tsx'

const text = textColumns()
/**
 * Built once outside the component, so the table gets the same columns on every render.
 */
const columns = [
  text<Contact>('name', 'Name', undefined, ({ name }) => name),
  text<Contact>('email', 'E-mail', 240, ({ email }) => email),
  text<Contact>('company', 'Company', 180, ({ company }) => company),
  text<Contact>('phone', 'Phone', 150, ({ phone }) => phone),
]
const idOf = ({ id }: Contact) => id

/** Everybody who ever asked something. */
export default function ContactsPage() {
  const { canEdit } = useHelpdesk()
  const [search, setSearch] = useState('')
  // The field shows search as it is typed, while the query follows the settled text. isCut brings
  // up the hint that only the first 200 are listed.
  const { query, isCut, deleteContact } = useHelpdeskContacts(useSettled(search))
  // Undefined means no form, 'new' an empty one, and a contact the form for that customer.
  // ContactDialog doesn't know 'new', so it is turned into a missing contact where the dialog is
  // rendered.
  const [edited, setEdited] = useState<Contact | 'new'>()
  // Holds the row as it was when it was opened, not a live view of it. Saving therefore clears it;
  // left open, the history would go on showing the old name and phone number.
  const [shown, setShown] = useState<Contact>()
  // One command serves the toolbar, the empty table and useCommands, so label and action agree in
  // all three. It is rebuilt on each render, which keeps available in step with canEdit.
  const add: Command = {
    id: 'customer.add',
    label: 'New customer',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])
  // Makes the commands for one row. The contact's id is part of each command's id, so Edit on two
  // rows counts as two commands.
  const commandsOf = (contact: Contact): Command[] => [
    {
      id: `customer.edit.${contact.id}`,
      label: 'Edit',
      icon: Pencil,
      run: () => setEdited(contact),
    },
    {
      id: `customer.remove.${contact.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      // Deletes only after a yes. The question names what becomes of the tickets, because they
      // outlive the customer.
      run: async () => {
        const agreed = await confirmDelete(
          contact.name,
          'Their tickets stay, without a name to answer to.',
        )
        if (agreed) await deleteContact(contact.id)
      },
    },
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search customers" value={search} onValueChange={setSearch} />
        {isCut && (
          <p className="text-muted-foreground">The first 200. Search to find the others.</p>
        )}
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Customers"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={idOf}
        onOpen={setShown}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          search ? (
            <EmptyState icon={SearchX} title="No customer found" />
          ) : (
            <EmptyState
              icon={ContactIcon}
              title="No customers yet"
              description="Whoever writes to you is here by themselves."
              command={canEdit && add}
            />
          )
        }
      />
      {shown && (
        <HistoryDialog
          contact={shown}
          onEdit={canEdit ? () => setEdited(shown) : undefined}
          onClose={() => setShown(undefined)}
        />
      )}
      {edited && (
        <ContactDialog
          contact={edited === 'new' ? undefined : edited}
          onSaved={() => setShown(undefined)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

interface HistoryDialogProps {
  /**
   * Details that are missing are left out of the line under the name: with an e-mail and a company
   * but no phone, the two are joined by a single dot.
   */
  contact: Contact
  /**
   * Left out for whoever may not edit, which also removes the Edit button.
   */
  onEdit?: () => void
  onClose: () => void
}

/** One customer with all their tickets. */
function HistoryDialog({ contact, onEdit, onClose }: HistoryDialogProps) {
  // The dialog is mounted only for a customer who is shown, so a history is asked for on opening
  // and not for every row of the table. One result feeds both halves, the tickets and what
  // happened. Emptiness is judged by the tickets alone, so without any the events don't show
  // either.
  const query = useQuery(loadContactHistory(contact.id))
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={contact.name}
      description={[contact.email, contact.phone, contact.company].filter(Boolean).join(' · ')}
      size="lg"
    >
      <DialogBody>
        <QueryView
          query={query}
          failure="What they asked could not be loaded."
          isEmpty={({ tickets }) => tickets.length === 0}
          empty={<p className="py-6 text-center text-muted-foreground">No tickets yet</p>}
        >
          {({ tickets, events }) => (
            <div className="grid grid-cols-1 gap-6 sm:grid-cols-2">
              <section aria-label="Tickets">
                <h3 className="mb-2 font-medium">Tickets ({tickets.length})</h3>
                <ul className="divide-y">
                  {tickets.map(({ id, ticket_number, subject, status, priority }) => (
                    <li key={id}>
                      <Link
                        to={`/assistra/tickets/${id}`}
                        className="-mx-1.5 flex items-center gap-2 rounded-md px-1.5 py-1.5 hover:bg-muted"
                      >
                        <span className="text-muted-foreground tabular-nums">#{ticket_number}</span>
                        <span className="min-w-0 flex-1 truncate">{subject}</span>
                        <CompactPriorityBadge priority={priority} />
                        <TicketStatusBadge status={status} />
                      </Link>
                    </li>
                  ))}
                </ul>
              </section>
              <section aria-label="What happened" className="flex flex-col gap-2">
                <h3 className="font-medium">What happened</h3>
                <ContactTimeline events={events} most={15} />
              </section>
            </div>
          )}
        </QueryView>
      </DialogBody>
      <DialogFooter>
        {onEdit && (
          <Button variant="outline" className="mr-auto" onClick={onEdit}>
            <Pencil aria-hidden />
            Edit
          </Button>
        )}
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
