import { useQuery } from '@tanstack/react-query'
import { FilePlus2, FileSpreadsheet } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { accounts } from '../accounts/accounts.ts'
import { EntryDialog } from './EntryDialog.tsx'
import { EntryEditor } from './EntryEditor.tsx'
import { EntryStatus } from './EntryStatus.tsx'
import {
  type EntryFilter,
  entriesOf,
  entryOf,
  journalStatuses,
  type ListedEntry,
  listedEntries,
} from './entries.ts'
import { sourceLabel } from './sourceLabel.ts'
import { useEntryPlace } from './useEntryPlace.ts'

const everything: EntryFilter = { status: 'all', search: '', from: null, to: null }

export default function JournalEntries() {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('accounting.edit')
  const [filter, setFilter] = useState(everything)
  const [place, open] = useEntryPlace()
  const query = useQuery({
    ...entriesOf(
      companyId,
      useDeferredValue(filter),
      accounts.useList(companyId).rows,
      formats.locale,
    ),
    // The list stays in view while a narrower one is read.
    placeholderData: (before) => before,
  })
  const shown = useQuery(entryOf(place === 'new' ? null : place))
  const set = (changes: Partial<EntryFilter>) => setFilter((now) => ({ ...now, ...changes }))

  const add: Command = {
    id: 'journal.add',
    label: 'New entry',
    icon: FilePlus2,
    shortcut: 'n',
    available: canEdit,
    run: () => open('new'),
  }
  useCommands([add])

  const allColumns = useMemo<Column<ListedEntry>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (entry) => entry.entry_number,
        cell: (entry) => entry.entry_number ?? <span className="text-muted-foreground">—</span>,
      },
      {
        id: 'date',
        header: 'Date',
        width: 106,
        sort: (entry) => entry.date,
        cell: (entry) => formats.day(entry.date),
      },
      {
        id: 'description',
        header: 'Description',
        sort: (entry) => entry.description,
        cell: (entry) => entry.description,
      },
      {
        id: 'reference',
        header: 'Reference',
        spare: 1,
        width: 130,
        cell: (entry) => entry.reference,
      },
      {
        id: 'source',
        header: 'From',
        spare: 2,
        width: 130,
        cell: (entry) => sourceLabel(entry.source_type),
      },
      {
        id: 'status',
        header: 'Status',
        spare: 3,
        width: 106,
        cell: (entry) => <EntryStatus entry={entry} />,
      },
      {
        id: 'total',
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: (entry) => entry.total,
        cell: (entry) => formats.money(entry.total, entry.currency),
      },
    ],
    [formats],
  )
  const columns = usePhoneColumns(allColumns, 'description')

  if (place === 'new' || (shown.data && !shown.data.is_posted && canEdit)) {
    const entry = place === 'new' ? undefined : (shown.data ?? undefined)
    return <EntryEditor key={place} entry={entry} onClose={() => open(null)} />
  }

  const isFiltered = JSON.stringify(filter) !== JSON.stringify(everything)
  return (
    <>
      <Toolbar>
        <SearchField
          label="Search entries"
          value={filter.search}
          onValueChange={(search) => set({ search })}
        />
        <SegmentedControl
          label="Status"
          value={filter.status}
          options={Object.entries(journalStatuses).map(([value, label]) => ({
            value: value as EntryFilter['status'],
            label,
          }))}
          onValueChange={(status) => set({ status })}
        />
        <DatePicker
          aria-label="From"
          placeholder="From"
          value={filter.from}
          onValueChange={(from) => set({ from })}
          className="w-36"
        />
        <DatePicker
          aria-label="To"
          placeholder="To"
          value={filter.to}
          onValueChange={(to) => set({ to })}
          className="w-36"
        />
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Journal entries"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={(entry) => entry.id}
        onOpen={(entry) => open(entry.id)}
        fill
        empty={
          <NoRows
            icon={FileSpreadsheet}
            name="journal entries"
            isFiltered={isFiltered}
            onShowAll={() => setFilter(everything)}
            description="Everything that is posted, by hand or by a document, is listed here."
            {...(canEdit && { actionLabel: 'New entry', onAction: add.run })}
          />
        }
      />
      {query.data?.length === listedEntries && (
        <p className="shrink-0 text-muted-foreground text-xs">
          These are the latest {listedEntries}. Search or choose dates to see others.
        </p>
      )}
      {place && shown.data && <EntryDialog entry={shown.data} onClose={() => open(null)} />}
    </>
  )
}
