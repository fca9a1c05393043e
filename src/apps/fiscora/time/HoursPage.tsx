import { Clock, FileSpreadsheet, Pencil, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { writeCsv } from '#lib/csv.ts'
import { localToday } from '#lib/day.ts'
import { isLocked, summarizeTime } from '#lib/projects/timeEntries.ts'
import { monthEnd, monthStart, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { matchesSearch } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { ReportPeriodPicker } from '../reports/kit/ReportDateRange.tsx'
import { entryColumns } from './entryColumns.tsx'
import { entryStatus } from './entryStatus.ts'
import { TimeEntryDialog } from './TimeEntryDialog.tsx'
import { useTaskNames } from './taskNames.ts'
import { type TimeEntry, timeTables, useTimeTracking } from './timeEntries.ts'
import { useOwnProjects } from './usualRates.ts'

/** On the first of a month, what people look for is in the one before. */
function lastTwoMonths(): ReportPeriod {
  const today = localToday()
  return { from: monthStart(today, -1), to: monthEnd(today) }
}

const newestFirst = { column: 'date', direction: 'desc' } as const

/** Everyone's hours in the company. */
export default function HoursPage() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const { money, day, figure } = useFinanceFormats()
  const [period, setPeriod] = useState(lastTwoMonths)
  const { query, entries, deleteEntry } = useTimeTracking(tidyPeriod(period))
  const taskName = useTaskNames()
  const own = useOwnProjects()
  const people = useMemo(() => [...new Set(entries.map(({ user_id }) => user_id))], [entries])
  const person = usePeople(people)
  const [who, setWho] = useState('all')
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<TimeEntry | 'new'>()
  useLiveRows(timeTables, 'company_id', companyId)

  const shown = useMemo(
    () =>
      entries.filter(
        (entry) =>
          (who === 'all' || entry.user_id === who) &&
          matchesSearch(search, [
            entry.project_name,
            entry.description,
            taskName(entry.task_id),
            person(entry.user_id).name,
          ]),
      ),
    [entries, who, search, taskName, person],
  )
  const sums = useMemo(() => summarizeTime(shown), [shown])
  const columns = useMemo(
    () => entryColumns({ person, taskName, day, money, figure }),
    [person, taskName, day, money, figure],
  )
  const add: Command = {
    id: 'time.add',
    label: 'Log hours',
    icon: Plus,
    shortcut: 'n',
    available: own.length > 0,
    run: () => setEdited('new'),
  }
  const save: Command = {
    id: 'time.csv',
    label: 'CSV',
    icon: FileSpreadsheet,
    available: shown.length > 0,
    run: () => {
      const head = ['date', 'person', 'project', 'task', 'description', 'hours', 'rate']
      const rows = shown.map((entry) => [
        entry.date,
        person(entry.user_id).name,
        entry.project_name,
        taskName(entry.task_id),
        entry.description,
        entry.hours,
        entry.rate,
        entry.is_billable,
        entryStatus(entry),
      ])
      saveTextFile('hours.csv', writeCsv([[...head, 'billable', 'status'], ...rows]))
    },
  }
  useCommands([add])

  return (
    <>
      <FigureRow>
        <Figure label="Hours" value={figure(sums.totalHours, 2)} />
        <Figure label="Billable" value={figure(sums.billableHours, 2)} />
        <Figure label="Value" value={money(sums.totalValue)} />
      </FigureRow>
      <Toolbar>
        <SearchField label="Search hours" value={search} onValueChange={setSearch} />
        <ReportPeriodPicker value={period} onChange={setPeriod} />
        <Select
          aria-label="Person"
          className="w-36"
          value={who}
          options={[
            { value: 'all', label: 'Everyone' },
            ...people.map((id) => ({ value: id, label: person(id).name })),
          ]}
          onValueChange={setWho}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          <CommandButton command={save} size="sm" />
          <CommandButton command={add} size="sm" variant="default" />
        </div>
      </Toolbar>
      <DataTable
        label="Hours"
        columns={columns}
        rows={query.data && shown}
        query={query}
        rowId={({ id }) => id}
        defaultSort={newestFirst}
        fill
        rowCommands={(entry) =>
          entry.user_id !== user?.id || isLocked(entry) || entry.timer_started_at
            ? []
            : [
                {
                  id: `time.edit.${entry.id}`,
                  label: 'Edit',
                  icon: Pencil,
                  run: () => setEdited(entry),
                },
                {
                  id: `time.delete.${entry.id}`,
                  label: 'Delete',
                  icon: Trash2,
                  destructive: true,
                  run: () => deleteEntry(entry.id),
                },
              ]
        }
        empty={
          <EmptyState
            icon={Clock}
            title={entries.length > 0 ? 'No hours like these' : 'No hours in this period'}
            description="Start the timer in “My week”, or log hours by hand."
            command={add}
          />
        }
      />
      {edited && (
        <TimeEntryDialog
          entry={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
