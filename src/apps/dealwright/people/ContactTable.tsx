/*
 * Lists contacts in a `DataTable`, with pinning, copying, deleting and export. The columns join
 * each contact with its figures by id, and in edit mode company and phone turn into `ContactCell`
 * inputs. Pins and the look of the table come from hooks whose keys hold the user's id. The rows
 * arrive already searched and filtered, and `arrange` is handed to the table to order them with
 * regard to the pins.
 */
import { Copy, Download, Pin, PinOff, Trash2 } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useTableLook } from '#core/frame/useTableLook.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Contact } from '#lib/deals/deal.ts'
import { sum } from '#lib/number.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { dayIn } from '#lib/zone.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { ContactCell } from './ContactCell.tsx'
import type { ContactFigures } from './contactFigures.ts'
import { usePins } from './usePins.ts'

interface ContactTableProps {
  contacts: readonly Contact[]
  figures: ReadonlyMap<string, ContactFigures>
  isEditing: boolean
  onOpen: (id: string) => void
  onExport: (contacts: Contact[]) => void
  empty: ReactNode
}

/**
 * The order that `useTableLook` is given to start from.
 */
const usualSort = { column: 'name', direction: 'asc' } as const

const rowId = ({ id }: Contact) => id

/**
 * Tells the outcome by toast and doesn't reject, so the commands can call it without handling
 * errors. A refused permission ends in the catch, and so does a browser that offers no clipboard
 * on the page.
 */
async function copy(text: string) {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(`Copied ${text}`)
  } catch {
    toast.error("Your browser didn't allow copying")
  }
}

/** People line by line; those that matter most today can stay on top. */
export function ContactTable({
  contacts,
  figures,
  isEditing,
  onOpen,
  onExport,
  empty,
}: ContactTableProps) {
  const { userId, zone, query, activityQuery, canEdit, deleteContacts } = useCrm()
  const { pinned, arrange, toggle } = usePins(`dealwright-pinned-contacts-${userId}`)
  const look = useTableLook(`dealwright-contact-table-${userId}`, usualSort)
  const money = useMoney()
  // Activities have a query of their own. Until it has data, the last activity shows as '…', since
  // a date worked out before then could be missing or too old.
  const isWhole = activityQuery.data !== undefined
  const columns = useMemo((): Column<Contact>[] => {
    // Ages in all rows count from this one moment, which is renewed when the columns are rebuilt.
    const now = new Date()
    return [
      {
        id: 'name',
        header: 'Contact',
        minWidth: 200,
        cell: ({ id, name, email, avatarUrl }) => (
          <span className="flex min-w-0 items-center gap-2">
            <Avatar name={name || email} src={avatarUrl} className="size-6" />
            <span className="truncate">{name || email}</span>
            {pinned.has(id) && (
              <Pin aria-label="Pinned" className="size-3.5 shrink-0 text-muted-foreground" />
            )}
          </span>
        ),
        // Sorts by what the cell shows, so a contact without a name takes its place by email.
        sort: ({ name, email }) => name || email,
      },
      {
        id: 'email',
        header: 'Email',
        minWidth: 160,
        spare: 4,
        cell: ({ email }) => email,
        sort: ({ email }) => email,
      },
      {
        id: 'company',
        header: 'Company',
        minWidth: isEditing ? 180 : 120,
        // The column is also wider while editing, to give the input room.
        cell: (contact) =>
          isEditing ? <ContactCell contact={contact} field="company" /> : contact.company,
        sort: ({ company }) => company,
      },
      {
        id: 'phone',
        header: 'Phone',
        width: isEditing ? 170 : 130,
        spare: 2,
        cell: (contact) =>
          isEditing ? <ContactCell contact={contact} field="phone" /> : contact.phone,
      },
      {
        id: 'tags',
        header: 'Tags',
        width: 120,
        spare: 1,
        cell: ({ tags }) => tags.join(', '),
      },
      {
        id: 'deals',
        header: 'Deals',
        width: 70,
        align: 'right',
        cell: ({ id }) => figures.get(id)?.count ?? 0,
        sort: ({ id }) => figures.get(id)?.count ?? 0,
        // Adds up just the rows that the table passes in; a contact without figures adds 0.
        total: (rows) => sum(rows.map(({ id }) => figures.get(id)?.count ?? 0)),
      },
      {
        id: 'value',
        header: 'Value',
        width: 120,
        align: 'right',
        cell: ({ id }) => money(figures.get(id)?.totalValue ?? 0),
        sort: ({ id }) => figures.get(id)?.totalValue ?? 0,
        // The plain numbers are added first and the sum is written as money once, as the written
        // amounts could not be added.
        total: (rows) => money(sum(rows.map(({ id }) => figures.get(id)?.totalValue ?? 0))),
      },
      {
        id: 'active',
        header: 'Last Active',
        width: 130,
        spare: 3,
        cell: ({ id }) => (isWhole ? timeAgo(figures.get(id)?.lastActivity ?? '', now) : '…'),
        // Undefined for a contact without activity, unlike the counts above, which fall back to 0.
        sort: ({ id }) => figures.get(id)?.lastActivity,
      },
      {
        id: 'created',
        header: 'Created',
        width: 112,
        hidden: true,
        // The cell shows only the day in the CRM's zone, while sorting uses `createdAt` itself.
        // The column is hidden to begin with.
        cell: ({ createdAt }) => writeDay(dayIn(zone, createdAt)),
        sort: ({ createdAt }) => createdAt,
      },
    ]
  }, [figures, money, isWhole, pinned, isEditing, zone])

  // `rows` stays undefined until the query has data, so that loading isn't taken for an empty
  // list. Commands that don't fit are marked unavailable: copying needs a non-empty email or
  // phone, and deleting needs `canEdit`.
  return (
    <DataTable
      fill
      label="Contacts"
      columns={columns}
      rows={query.data === undefined ? undefined : contacts}
      query={query}
      rowId={rowId}
      {...look}
      sortRows={arrange}
      onOpen={({ id }) => onOpen(id)}
      rowCommands={({ id, email, phone }) => [
        {
          id: `contact.pin.${id}`,
          label: pinned.has(id) ? 'Unpin' : 'Pin to top',
          icon: pinned.has(id) ? PinOff : Pin,
          run: () => toggle(id),
        },
        {
          id: `contact.copyEmail.${id}`,
          label: 'Copy email',
          icon: Copy,
          available: email !== '',
          run: () => copy(email),
        },
        {
          id: `contact.copyPhone.${id}`,
          label: 'Copy phone',
          icon: Copy,
          available: phone !== '',
          run: () => copy(phone),
        },
        {
          id: `contact.delete.${id}`,
          label: 'Delete',
          icon: Trash2,
          destructive: true,
          available: canEdit,
          run: () => deleteContacts([id]),
        },
      ]}
      selectionCommands={(rows) => [
        {
          id: 'contacts.export',
          label: 'Export',
          icon: Download,
          // In `ContactList` this sets the dialog to these rows, which opens the export with just
          // the selection.
          run: () => onExport(rows),
        },
        {
          id: 'contacts.delete',
          label: 'Delete',
          icon: Trash2,
          shortcut: 'Delete',
          destructive: true,
          available: canEdit,
          // The whole selection goes in one call, not one for each row.
          run: () => deleteContacts(rows.map(rowId)),
        },
      ]}
      empty={empty}
    />
  )
}
