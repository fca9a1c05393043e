/*
 * Shows the history of a workspace as a table that can be searched, filtered and saved as CSV. The
 * toolbar's state goes into the log query, so the filters decide what is fetched and are not
 * applied to rows already here. Severity and category are not read from columns of a row: `kindOf`
 * derives them, for the table and for the file alike. Earlier entries are fetched page by page on
 * request.
 */
import { Download, SearchX } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { LookChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import {
  detailOf,
  kindOf,
  kindsWith,
  labelOf,
  logCategories,
  logEvents,
  severities,
} from './logKinds.ts'
import { useExamoraLog } from './useExamoraLog.ts'

type Entry = Row<'history'>

/** Who did what and when. */
export default function AuditTrail() {
  const { workspaceId } = useExamora()
  const { moment } = useNotation()
  const [event, setEvent] = useState('')
  const [search, setSearch] = useState('')
  const [severity, setSeverity] = useState('')
  const [category, setCategory] = useState('')
  // An empty string stands for "any" in the three selects. Severity and category are joined by
  // `kindsWith` into one filter, while the event is passed on as it is. The search text passes
  // through `useSettled` first, so the query gets its result instead of the raw input.
  const query = useExamoraLog(workspaceId, {
    event,
    search: useSettled(search),
    kinds: kindsWith(severity, category),
  })
  // Memoized so that typing in the search field does not build new columns each time. `moment` is
  // the only value from the component that the cells use; another one would have to join the
  // dependencies.
  const columns = useMemo(
    (): Column<Entry>[] => [
      {
        id: 'record',
        header: 'What',
        minWidth: 170,
        cell: ({ record_title }) => <span className="truncate font-medium">{record_title}</span>,
      },
      {
        id: 'severity',
        header: 'Severity',
        width: 95,
        // `kindOf` gives a tuple: the severity comes first and the category second. Both serve as
        // keys into the tables of looks.
        cell: (row) => <LookChip {...severities[kindOf(row)[0]]} />,
      },
      {
        id: 'category',
        header: 'Category',
        width: 110,
        spare: 1,
        cell: (row) => <LookChip {...logCategories[kindOf(row)[1]]} />,
      },
      { id: 'event', header: 'Event', width: 140, cell: (row) => labelOf(row.event) },
      { id: 'change', header: 'Change', minWidth: 190, cell: detailOf },
      {
        id: 'actor',
        header: 'Who',
        width: 130,
        // Entries without a name for the actor are put down to the system.
        cell: ({ actor_name }) => actor_name ?? 'The system',
      },
      { id: 'time', header: 'When', width: 165, cell: ({ created_at }) => moment(created_at) },
    ],
    [moment],
  )
  // Writes the rows loaded so far under the current filters; entries still behind "Show earlier"
  // are missing until they are fetched. Time and event go out as stored, unlike in the table,
  // where they are formatted and labelled. Before any data has arrived, the file holds the heading
  // row alone.
  const save = () =>
    saveTextFile(
      `examora-log-${utcToday()}.csv`,
      writeCsv([
        ['Time', 'Severity', 'Category', 'Record', 'Event', 'Change', 'Who'],
        ...(query.data ?? []).map((row) => [
          row.created_at,
          severities[kindOf(row)[0]].label,
          logCategories[kindOf(row)[1]].label,
          row.record_title,
          row.event,
          detailOf(row),
          row.actor_name ?? 'System',
        ]),
      ]),
    )
  return (
    <>
      <Toolbar>
        <SearchField label="Search the log" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Severity"
          className="w-36"
          value={severity}
          onValueChange={setSeverity}
          options={[{ value: '', label: 'Any severity' }, ...optionsOf(severities)]}
        />
        <Select
          aria-label="Category"
          className="w-36"
          value={category}
          onValueChange={setCategory}
          options={[{ value: '', label: 'Any category' }, ...optionsOf(logCategories)]}
        />
        <Select
          aria-label="Event"
          className="w-40"
          value={event}
          onValueChange={setEvent}
          options={[
            { value: '', label: 'Any event' },
            ...logEvents.map((value) => ({ value, label: labelOf(value) })),
          ]}
        />
        <CommandButton
          className="ml-auto"
          variant="outline"
          command={{ id: 'log.export', label: 'Export what is shown', icon: Download, run: save }}
        />
      </Toolbar>
      <DataTable
        label="Log"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => String(id)}
        fill
        empty={<EmptyState icon={SearchX} title="Nothing found" />}
      />
      {query.hasNextPage && (
        <Button variant="outline" className="self-center" onClick={() => query.fetchNextPage()}>
          Show earlier
        </Button>
      )}
    </>
  )
}
