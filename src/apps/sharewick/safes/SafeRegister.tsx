import { FileSignature, Pencil, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { estimateSafeConversions, isOutstanding } from '#lib/equity/conversion.ts'
import { sum } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useCapTable } from '../captable/useCapTable.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { archiveCommand, deleteCommand } from '../parts/recordCommands.ts'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { type SafeInstrument, useSafes } from '../records/safes.ts'
import { SafeDialog } from './SafeDialog.tsx'
import { instrumentLabel, safeStatuses, safeTerms } from './safeWords.ts'

export default function SafeRegister() {
  const { companyId, canEdit, format } = useEquity()
  const { allSafes, query, archiveSAFE, restoreSAFE, deleteSAFE } = useSafes(companyId)
  const { data: capital } = useCapTable()
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<SafeInstrument | 'new'>()

  const add: Command = {
    id: 'safe.add',
    label: 'Add SAFE or note',
    icon: Plus,
    group: 'Instruments',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const sharesBefore = capital?.table.fullyDilutedShares ?? 0
  const columns = useMemo<Column<SafeInstrument>[]>(() => {
    const estimate = estimateSafeConversions(allSafes, sharesBefore)
    const estimated = new Map(estimate.allocations.map(({ safe, shares }) => [safe.id, shares]))
    const sharesOf = (safe: SafeInstrument) => safe.converted_shares ?? estimated.get(safe.id)
    return [
      {
        id: 'investor',
        header: 'Investor',
        sort: (safe) => safe.investor_name,
        cell: ({ investor_name, archived_at }) => (
          <RecordName name={investor_name} archived_at={archived_at} />
        ),
        total: () => 'Outstanding',
      },
      { id: 'type', header: 'Type', width: 70, sort: instrumentLabel, cell: instrumentLabel },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: (safe) => safe.status,
        cell: (safe) => {
          if (safe.archived_at) return <Badge tone="outline">Archived</Badge>
          return <StoredStatus status={safe.status} words={safeStatuses} />
        },
      },
      {
        id: 'amount',
        header: 'Amount',
        align: 'right',
        width: 160,
        sort: (safe) => safe.investment_amount,
        cell: (safe) => format.formatCurrency(safe.investment_amount),
        total: (rows) =>
          format.formatCurrency(
            sum(rows.filter(isOutstanding).map((safe) => safe.investment_amount)),
          ),
      },
      {
        id: 'shares',
        header: 'Turns into',
        align: 'right',
        width: 115,
        sort: sharesOf,
        cell: (safe) => {
          const shares = sharesOf(safe)
          if (shares === undefined) return '—'
          const isEstimate = safe.converted_shares === null
          return (
            <span title={isEstimate ? 'At its cap, with today’s shares' : 'Converted'}>
              {isEstimate && '≈ '}
              {format.formatNumber(shares)}
            </span>
          )
        },
      },
      {
        id: 'terms',
        header: 'Terms',
        width: 280,
        sort: (safe) => safe.valuation_cap,
        cell: (safe) => safeTerms(safe, format.formatCurrency),
      },
      {
        id: 'issued',
        header: 'Issued',
        width: 110,
        sort: (safe) => safe.issue_date,
        cell: (safe) => (safe.issue_date ? format.formatDate(safe.issue_date) : ''),
      },
      {
        id: 'matures',
        header: 'Matures',
        width: 110,
        hidden: true,
        sort: (safe) => safe.maturity_date,
        cell: (safe) => (safe.maturity_date ? format.formatDate(safe.maturity_date) : ''),
      },
    ]
  }, [allSafes, sharesBefore, format])

  const commandsOf = (safe: SafeInstrument): Command[] => [
    {
      id: `safe.edit.${safe.id}`,
      label: 'Edit terms',
      icon: Pencil,
      available: canEdit && !safe.archived_at,
      run: () => setEdited(safe),
    },
    archiveCommand({
      kind: 'safe',
      record: safe,
      available: canEdit,
      archive: archiveSAFE,
      restore: restoreSAFE,
    }),
    deleteCommand({
      id: `safe.delete.${safe.id}`,
      // Shares in the cap table came from a converted one.
      label: safe.status === 'converted' ? 'Converted ones stay' : 'Delete',
      available: canEdit && safe.status !== 'converted',
      title: `Delete the ${instrumentLabel(safe)} of ${safe.investor_name}?`,
      remove: () => deleteSAFE(safe.id),
    }),
  ]

  const rows = query.data?.filter((safe) => matchesSearch(search, [safe.investor_name]))

  return (
    <>
      <Toolbar>
        <SearchField label="Search investors" value={search} onValueChange={setSearch} />
        {canEdit && <CommandButton command={add} variant="default" size="sm" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="SAFEs and notes"
        columns={columns}
        rows={rows}
        query={query}
        rowId={(safe) => safe.id}
        onOpen={(safe) => canEdit && !safe.archived_at && setEdited(safe)}
        rowCommands={canEdit ? commandsOf : undefined}
        fill
        empty={
          allSafes.length > 0 ? (
            <EmptyState icon={FileSignature} title="No investor of this name" />
          ) : (
            <EmptyState
              icon={FileSignature}
              title="No SAFEs or notes yet"
              description="Money that becomes shares in a later round will be listed here."
              {...(canEdit && {
                actionLabel: 'Add SAFE or note',
                onAction: () => setEdited('new'),
              })}
            />
          )
        }
      />
      {edited && (
        <SafeDialog
          safe={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
