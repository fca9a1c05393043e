import { History } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type EquityAuditEntry, useAuditLog } from '../records/auditLog.ts'
import { AuditEntrySheet } from './AuditEntrySheet.tsx'
import { actionLook, performerOf, words } from './auditWords.ts'

const everything = 'all'

/** Who changed which record, when, and from what to what. */
export default function AuditTrail() {
  const { companyId } = useEquity()
  const { entries, query } = useAuditLog(companyId)
  const [search, setSearch] = useState('')
  const [kind, setKind] = useState(everything)
  const [opened, setOpened] = useState<EquityAuditEntry>()

  const rows = query.data?.filter(
    (entry) =>
      (kind === everything || entry.entity_type === kind) &&
      matchesSearch(search, [entry.summary, performerOf(entry)]),
  )
  const columns = useMemo<Column<EquityAuditEntry>[]>(
    () => [
      {
        id: 'summary',
        header: 'Change',
        width: 300,
        cell: (entry) => entry.summary ?? words(entry.entity_type),
      },
      { id: 'by', header: 'By', width: 140, sort: performerOf, cell: performerOf },
      {
        id: 'time',
        header: 'When',
        width: 170,
        sort: (entry) => entry.created_at,
        cell: (entry) => formatEventTime(entry.created_at, new Date()).absolute,
      },
      {
        id: 'action',
        header: 'Action',
        width: 110,
        sort: (entry) => entry.action,
        cell: (entry) => {
          const { label, tone } = actionLook(entry.action)
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'fields',
        header: 'Fields',
        width: 240,
        cell: (entry) => entry.changed_fields.map(words).join(', '),
      },
    ],
    [],
  )

  const kinds = [...new Set(entries.map((entry) => entry.entity_type))].sort()
  return (
    <>
      <Toolbar>
        <SearchField label="Search changes" value={search} onValueChange={setSearch} />
        {kinds.length > 1 && (
          <Select
            aria-label="Records"
            className="w-44"
            options={[
              { value: everything, label: 'All records' },
              ...kinds.map((value) => ({ value, label: words(value) })),
            ]}
            value={kind}
            onValueChange={setKind}
          />
        )}
      </Toolbar>
      <DataTable
        label="Changes"
        columns={columns}
        rows={rows}
        query={query}
        rowId={(entry) => entry.id}
        onOpen={setOpened}
        fill
        empty={
          <EmptyState
            icon={History}
            title={entries.length > 0 ? 'Nothing matches' : 'No activity recorded yet.'}
          />
        }
      />
      {opened && <AuditEntrySheet entry={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}
