import { Contact, Store, UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { matchesSearch } from '#lib/text.ts'
import { summarizeContacts } from '#lib/trade/contacts.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { ContactFiles } from '../../listFiles/ContactFiles.tsx'
import type { FinanceContact } from '../../trade/ContactPicker.tsx'
import { contacts } from '../../trade/choices.ts'
import { ContactEditorDialog } from './ContactEditorDialog.tsx'
import type { ContactKind } from './ContactsPage.tsx'
import { CreditStatusBadge } from './CreditStatusBadge.tsx'
import { contactCommands } from './contactCommands.ts'
import { MergeContactDialog } from './MergeContactDialog.tsx'

const words = {
  customer: {
    label: 'Customers',
    add: 'New customer',
    icon: Contact,
    owed: 'They owe you',
    description: 'Everyone you sell to, with their papers and what they still owe.',
  },
  vendor: {
    label: 'Vendors',
    add: 'New vendor',
    icon: Store,
    owed: 'You owe them',
    description: 'Everyone you buy from, with their papers and what you still owe.',
  },
}

interface ContactListProps {
  kind: ContactKind
  onOpen: (id: string) => void
}

export function ContactList({ kind, onOpen }: ContactListProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const canEdit = useMay('edit')
  const confirm = useConfirm()
  const { rows: all, query } = contacts.useList(companyId)
  const [search, setSearch] = useState('')
  const [state, setState] = useState<'active' | 'archived'>('active')
  const [edited, setEdited] = useState<FinanceContact | 'new'>()
  const [merged, setMerged] = useState<FinanceContact>()
  const { label, icon, add: addLabel, owed, description } = words[kind]
  // A vendor's balance is what we owe, which stands below 0 in the books.
  const sign = kind === 'vendor' ? -1 : 1

  const own = useMemo(
    () => all.filter(({ contact_type }) => contact_type === kind || contact_type === 'both'),
    [all, kind],
  )
  const shown = useMemo(
    () =>
      own.filter(
        (contact) =>
          contact.is_active === (state === 'active') &&
          matchesSearch(search, [contact.name, contact.company_name, contact.email, contact.phone]),
      ),
    [own, search, state],
  )
  const stats = summarizeContacts(own)
  const add: Command = {
    id: 'contact.add',
    label: addLabel,
    icon: UserPlus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<FinanceContact>[]>(
    () => [
      {
        id: 'name',
        header: 'Name',
        sort: ({ name }) => name,
        cell: ({ id, name }) => (
          <span className="flex min-w-0 items-center gap-2">
            <span className="truncate">{name}</span>
            {kind === 'customer' && <CreditStatusBadge contactId={id} />}
          </span>
        ),
      },
      {
        id: 'company',
        header: 'Company',
        hidden: true,
        sort: ({ company_name }) => company_name,
        cell: ({ company_name }) => company_name,
      },
      {
        id: 'email',
        spare: 2,
        header: 'E-mail',
        sort: ({ email }) => email,
        cell: ({ email }) => email,
      },
      { id: 'phone', spare: 1, header: 'Phone', width: 150, cell: ({ phone }) => phone },
      {
        id: 'balance',
        header: 'Balance',
        width: 140,
        align: 'right',
        sort: ({ outstanding_balance }) => sign * outstanding_balance,
        cell: ({ outstanding_balance: balance }) => (
          <span className={cn(balance ? 'font-medium' : 'text-muted-foreground')}>
            {money(balance ? sign * balance : 0)}
          </span>
        ),
      },
    ],
    [kind, money, sign],
  )

  return (
    <>
      {own.length > 0 && (
        <FigureRow>
          <Figure label={owed} value={money(sign * stats.totalOutstanding)} />
          <Figure label="Active" value={stats.active} detail={`${stats.archived} archived`} />
          {kind === 'customer' && (
            <Figure label="Over their credit limit" value={stats.overCreditLimit} />
          )}
        </FigureRow>
      )}
      <Toolbar>
        <SearchField
          label={`Search ${label.toLowerCase()}`}
          value={search}
          onValueChange={setSearch}
        />
        <SegmentedControl
          label="Status"
          value={state}
          options={[
            { value: 'active', label: 'Active' },
            { value: 'archived', label: 'Archived' },
          ]}
          onValueChange={setState}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          <ContactFiles kind={kind} shown={shown} known={all} canImport={canEdit} />
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label={label}
        columns={columns}
        rows={query.data && shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => onOpen(id)}
        rowCommands={(contact) =>
          contactCommands(contact, {
            canEdit,
            others: all,
            confirm,
            onEdit: () => setEdited(contact),
            onMerge: () => setMerged(contact),
          })
        }
        empty={
          <NoRows
            icon={icon}
            name={label.toLowerCase()}
            isFiltered={own.length > 0}
            description={description}
            command={add}
          />
        }
      />
      {merged && <MergeContactDialog contact={merged} onClose={() => setMerged(undefined)} />}
      {edited && (
        <ContactEditorDialog
          kind={kind}
          contact={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
