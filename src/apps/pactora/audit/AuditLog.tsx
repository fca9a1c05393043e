/*
 * Shows a workspace's contract history as a table with figures, filters and an export. The filters
 * live in one state object: the controls change it at once, while the list and the figures are
 * queried with a settled copy of it. Pages of entries are joined into one list of rows, and a
 * button reads further back while there are more. Live rows of the history table are followed for
 * the workspace.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { FileClock, FileDown, SearchX } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { changesIn } from '#core/history/history.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { addDays, localToday } from '#lib/day.ts'
import { capitalize } from '#lib/text.ts'
import { usePactora } from '../parts/usePactora.ts'
import { type AuditLogFilters, auditLog, auditLogFigures, exportAuditLogCsv } from './auditLog.ts'
import { activityTypes, writeValue } from './ContractHistory.tsx'

type Entry = Row<'history'>
/**
 * Stands outside the component, so the table gets the same function on each render.
 */
const idOf = ({ id }: Entry) => String(id)
/**
 * Makes a stored key readable: "status_changed" goes to capitalize as "status changed".
 */
const labelOf = (event: string) => capitalize(event.replaceAll('_', ' '))

/** All that happened to the workspace's contracts, deleted ones included. */
export default function AuditLog() {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const { moment, figure } = useNotation()
  // The last quarter first: a log of years is read on request.
  const [filters, setFilters] = useState<AuditLogFilters>(() => ({
    dateFrom: addDays(localToday(), -90),
  }))
  // Both queries take the same settled filters, so the figures describe the list beneath them.
  // Querying with filters directly would open a new query key for each letter typed in the search.
  const settled = useSettled(filters)
  const query = useInfiniteQuery(auditLog(workspaceId, settled))
  const { data: stats } = useQuery(auditLogFigures(workspaceId, settled))
  useLiveRows(['history'], 'workspace_id', workspaceId)
  // Keeps the same array between renders until a page is added or read again.
  const rows = useMemo(() => query.data?.pages.flat(), [query.data])
  // Merges into the state held at that moment, so two changes in a row don't undo each other. A
  // filter is cleared by passing its key with undefined; leaving the key out keeps the old value.
  const change = (values: AuditLogFilters) => setFilters((held) => ({ ...held, ...values }))

  // Rebuilt when moment changes, since the time column writes with it.
  const columns = useMemo(
    (): Column<Entry>[] => [
      {
        id: 'contract',
        header: 'Contract',
        minWidth: 200,
        // An empty title gets the substitute too, which ?? would let through.
        cell: ({ record_title }) => record_title || 'Unknown Contract',
      },
      { id: 'event', header: 'What', width: 160, cell: ({ event }) => labelOf(event) },
      {
        id: 'changes',
        header: 'Change',
        minWidth: 220,
        // Writes each change as "Field: old → new" and joins several with commas. A field "value"
        // going from 100 to 250 reads "Value: 100 → 250"; a null side becomes a dash. An empty
        // field name, which writeValue treats as the contract's status, gets no prefix.
        cell: (entry) =>
          changesIn(entry)
            .map(({ field, from, to }) => {
              // writeValue knows labels for types and statuses and gives undefined otherwise, so
              // other values are shown as they are stored.
              const say = (value: unknown) => writeValue(field, value) ?? String(value ?? '—')
              return `${field ? `${labelOf(field)}: ` : ''}${say(from)} → ${say(to)}`
            })
            .join(', '),
      },
      {
        id: 'actor',
        header: 'Who',
        width: 150,
        // An entry without an actor's name is credited to the system.
        cell: ({ actor_name }) => actor_name ?? 'The system',
      },
      {
        id: 'time',
        header: 'When',
        width: 180,
        cell: ({ created_at }) => moment(created_at),
      },
    ],
    [moment],
  )
  // The starting dateFrom counts as a filter as well. An empty list at first therefore says that
  // no entries were found, and "Nothing happened yet" needs all filters cleared. An empty search
  // text doesn't count.
  const isNarrowed = Object.values(filters).some(Boolean)
  // The first of topTypes is the headline and the next three at most are its detail, so five types
  // show four. The placeholder's count of 4 matches the four figures and keeps the row's shape
  // while loading. Rows whose contract is gone stay listed but don't open, as there is no contract
  // page to go to.
  return (
    <>
      {stats ? (
        <FigureRow>
          <Figure label="Entries" value={figure(stats.total)} />
          <Figure label="Today" value={figure(stats.todayCount)} />
          <Figure label="People" value={figure(stats.uniqueActors)} />
          <Figure
            label="Most often"
            value={stats.topTypes[0] ? labelOf(stats.topTypes[0][0]) : '—'}
            detail={stats.topTypes
              .slice(1, 4)
              .map(([type, count]) => `${labelOf(type)} ${figure(count)}`)
              .join(' · ')}
          />
        </FigureRow>
      ) : (
        <LoadingFigures count={4} />
      )}
      <Toolbar>
        <SearchField
          label="Search the log"
          value={filters.search ?? ''}
          onValueChange={(search) => change({ search })}
        />
        <Select
          aria-label="Activity"
          className="w-44"
          value={filters.activityType ?? ''}
          onValueChange={(activityType) => change({ activityType: activityType || undefined })}
          options={[
            { value: '', label: 'Any activity' },
            ...activityTypes.map((value) => ({ value, label: labelOf(value) })),
          ]}
        />
        <DatePicker
          aria-label="From"
          placeholder="From"
          className="w-36"
          value={filters.dateFrom ?? null}
          onValueChange={(day) => change({ dateFrom: day ?? undefined })}
        />
        <DatePicker
          aria-label="To"
          placeholder="To"
          className="w-36"
          value={filters.dateTo ?? null}
          onValueChange={(day) => change({ dateTo: day ?? undefined })}
        />
        <CommandButton
          className="ml-auto"
          command={{
            id: 'log.export',
            label: 'Export',
            icon: FileDown,
            // Takes filters, not the settled copy, so an export started right after a change
            // follows what the controls show. Without a workspace nothing runs.
            run: () => workspaceId && exportAuditLogCsv(workspaceId, filters),
          }}
        />
      </Toolbar>
      <DataTable
        label="Log"
        columns={columns}
        rows={rows}
        query={query}
        rowId={idOf}
        fill
        onOpen={({ record_id, is_gone }) => is_gone || open(`contracts/${record_id}`)}
        empty={
          isNarrowed ? (
            <EmptyState icon={SearchX} title="No entries found" />
          ) : (
            <EmptyState
              icon={FileClock}
              title="Nothing happened yet"
              description="Each change of a contract stands here, with who made it and when."
            />
          )
        }
      />
      {query.hasNextPage && (
        <Button
          variant="outline"
          size="sm"
          className="shrink-0 self-center"
          onClick={() => query.fetchNextPage()}
        >
          Show earlier
        </Button>
      )}
    </>
  )
}
