/*
 * Shows the contacts as cards or as a table, with search, filters and the dialogs around them. The
 * search, the view and the open contact live in the URL, while column filters, edit mode and the
 * open dialog are local state. Contacts pass through the search and, in the table, the column
 * filters; the result feeds the count, the export and the view. When nothing is left, the table
 * stands in even for the card view, as it carries the message for an empty list.
 */
import {
  Contact as ContactIcon,
  Download,
  LayoutGrid,
  Merge,
  Pencil,
  Table2,
  Upload,
  UserPlus,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useSearchParam } from '#core/frame/useSearchParam.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Contact } from '#lib/deals/deal.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { matchesSearch } from '#lib/text.ts'
import { DuplicateDialog } from '../duplicates/DuplicateDialog.tsx'
import { ExportDialog } from '../export/ExportDialog.tsx'
import { ImportDialog } from '../import/ImportDialog.tsx'
import { ColumnFilterButton } from '../parts/ColumnFilterButton.tsx'
import { useDesk } from '../parts/desk.ts'
import {
  type ColumnFilters,
  type FilteredColumn,
  filterByColumns,
} from '../parts/filterByColumns.ts'
import { useCrm } from '../records/crm.ts'
import { ContactCards } from './ContactCards.tsx'
import { ContactPane } from './ContactPane.tsx'
import { ContactTable } from './ContactTable.tsx'
import { type ContactFigures, computeContactStats } from './contactFigures.ts'

const figuresOf = rememberLast(computeContactStats)

/**
 * Deals and value are not on the contact itself, so these columns are built from the figures, and
 * a contact without any counts as 0. The first column joins name and email, so that a filter on it
 * finds either.
 */
const columnsOf = (
  figures: ReadonlyMap<string, ContactFigures>,
): readonly FilteredColumn<Contact>[] => [
  { id: 'name', label: 'Contact', kind: 'text', of: ({ name, email }) => `${name} ${email}` },
  { id: 'company', label: 'Company', kind: 'text', of: ({ company }) => company },
  { id: 'phone', label: 'Phone', kind: 'text', of: ({ phone }) => phone },
  { id: 'tags', label: 'Tags', kind: 'text', of: ({ tags }) => tags.join(' ') },
  { id: 'deals', label: 'Deals', kind: 'number', of: ({ id }) => figures.get(id)?.count ?? 0 },
  { id: 'value', label: 'Value', kind: 'number', of: ({ id }) => figures.get(id)?.totalValue ?? 0 },
]

/** Everyone who buys, with what they buy and when they were last heard of. */
export default function ContactList() {
  const { contacts, deals, activities, amountOf, canEdit } = useCrm()
  const { ask } = useDesk()
  const [params, setParams] = useSearchParams()
  // The field shows `search` as it is typed, while the filtering below waits for `sought`.
  const { text: search, setText: setSearch, settled: sought } = useSearchParam('cq')
  const openId = params.get('contact')
  // Only the exact value 'table' gives the table; a missing or unknown one gives cards.
  const isCards = params.get('view') !== 'table'
  // An empty or undefined value removes the parameter. Choosing the grid passes '', so the usual
  // view leaves no trace in the URL. With `replace`, opening contacts and switching views add no
  // steps to the browser's history.
  const setParam = (name: string, value: string | undefined) =>
    setParams(
      (before) => {
        if (value) before.set(name, value)
        else before.delete(name)
        return before
      },
      { replace: true },
    )
  const setOpenId = (id: string | undefined) => setParam('contact', id)
  // An array is the export dialog together with the contacts that it exports, hence the
  // `Array.isArray` check below. The two names open the other dialogs, and undefined means that
  // none is open. One state for all means that two can't be open at once.
  const [dialog, setDialog] = useState<'duplicates' | 'import' | Contact[]>()
  // Stays set while the cards are shown, so the table comes back in the same mode. It reaches the
  // table only together with `canEdit`.
  const [isEditing, setEditing] = useState(false)
  // The map is a dependency of `columns` here and of the memos in both views, so a new one makes
  // them all compute again.
  const figures = figuresOf(contacts, deals, activities, amountOf)
  // Counts addresses that are shared, not the contacts that share them: three contacts with one
  // address and two with another give 2, not 5. Case and outer spaces make no difference.
  const doubled = useMemo(() => {
    const held = Map.groupBy(contacts, ({ email }) => email.trim().toLowerCase())
    // Without this, contacts that have no email would together count as one duplicate.
    held.delete('')
    return [...held.values()].filter((same) => same.length > 1).length
  }, [contacts])
  // Kept here and not in the table, so the filters survive a switch to the cards, where they
  // neither apply nor can be changed.
  const [filters, setFilters] = useState<ColumnFilters>({})
  const columns = useMemo(() => columnsOf(figures), [figures])
  // A blank search passes the contacts on as they are. The column filters are left out for cards,
  // so the count and the export can grow on switching from a filtered table.
  const shown = useMemo(() => {
    const found = sought.trim()
      ? contacts.filter(({ name, company, email }) => matchesSearch(sought, [name, company, email]))
      : contacts
    return isCards ? found : filterByColumns(found, columns, filters)
  }, [contacts, sought, isCards, columns, filters])
  // Looked up among all contacts and not just `shown`, so the pane stays open when a search hides
  // its contact. An id that no contact has opens nothing. The pane is keyed by id, so another
  // contact starts it with fresh state.
  const open = contacts.find(({ id }) => id === openId)

  return (
    <div className="flex h-full min-h-0 gap-4">
      <div className="flex min-w-0 flex-1 flex-col gap-3">
        <div className="flex flex-wrap items-center gap-2">
          <SearchField label="Search contacts" value={search} onValueChange={setSearch} />
          <SegmentedControl
            label="View"
            value={isCards ? 'grid' : 'table'}
            onValueChange={(view) => setParam('view', view === 'grid' ? '' : view)}
            options={[
              { value: 'grid', name: 'Card view', label: <LayoutGrid aria-hidden /> },
              { value: 'table', name: 'Table view', label: <Table2 aria-hidden /> },
            ]}
          />
          <span className="text-muted-foreground text-xs">{counted(shown.length, 'contact')}</span>
          <div className="ml-auto flex flex-wrap gap-2">
            {!isCards && (
              <ColumnFilterButton columns={columns} filters={filters} onChange={setFilters} />
            )}
            {canEdit && !isCards && (
              <Button
                variant="outline"
                size="sm"
                aria-pressed={isEditing}
                onClick={() => setEditing(!isEditing)}
              >
                <Pencil aria-hidden />
                {isEditing ? 'Done' : 'Edit'}
              </Button>
            )}
            {canEdit && (
              <Button variant="outline" size="sm" onClick={() => setDialog('duplicates')}>
                <Merge aria-hidden />
                {doubled > 0 ? counted(doubled, 'duplicate') : 'Duplicates'}
              </Button>
            )}
            <Button
              variant="outline"
              size="sm"
              disabled={shown.length === 0}
              onClick={() => setDialog([...shown])}
            >
              <Download aria-hidden />
              Export
            </Button>
            {canEdit && (
              <>
                <Button variant="outline" size="sm" onClick={() => setDialog('import')}>
                  <Upload aria-hidden />
                  Import
                </Button>
                <Button size="sm" onClick={() => ask({ kind: 'contact' })}>
                  <UserPlus aria-hidden />
                  Add
                </Button>
              </>
            )}
          </div>
        </div>
        {isCards && shown.length > 0 ? (
          <ContactCards contacts={shown} figures={figures} onOpen={setOpenId} />
        ) : (
          <ContactTable
            contacts={shown}
            figures={figures}
            isEditing={isEditing && canEdit}
            onOpen={setOpenId}
            onExport={setDialog}
            empty={
              contacts.length === 0 ? (
                <EmptyState
                  icon={ContactIcon}
                  title="No contacts yet"
                  description="Build your contact database by adding people and companies you work with. Link contacts to deals for complete visibility."
                  actionLabel={canEdit ? 'Add Contact' : undefined}
                  onAction={() => ask({ kind: 'contact' })}
                  secondaryAction={
                    canEdit
                      ? { label: 'Import CSV', onClick: () => setDialog('import') }
                      : undefined
                  }
                  tips={[
                    'Track email and phone for each contact',
                    'Link contacts to deals automatically',
                    'Bulk import from CSV in seconds',
                  ]}
                />
              ) : (
                <EmptyState
                  icon={ContactIcon}
                  title="No contacts found"
                  description="Try a different search term or filter"
                />
              )
            }
          />
        )}
      </div>
      {open && <ContactPane key={open.id} contact={open} onClose={() => setOpenId(undefined)} />}
      {dialog === 'duplicates' && (
        <DuplicateDialog kind="contacts" onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'import' && (
        <ImportDialog entity="contacts" onClose={() => setDialog(undefined)} />
      )}
      {Array.isArray(dialog) && (
        <ExportDialog first="contacts" contacts={dialog} onClose={() => setDialog(undefined)} />
      )}
    </div>
  )
}
