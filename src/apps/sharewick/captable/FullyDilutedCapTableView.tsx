import { Download, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Legend, StackedBar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { allRows } from '#lib/equity/fullyDiluted.ts'
import { matchesSearch } from '#lib/text.ts'
import { sliceColor } from '../charts/sliceColor.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { AsConvertedSwitch } from './AsConvertedSwitch.tsx'
import type { CapTableViewProps } from './capTableView.ts'
import { exportFullyDilutedCsv } from './exportFullyDilutedCsv.ts'
import { fullyDilutedRowCells, groupedLines, holderLine } from './fullyDilutedRowCells.tsx'
import { UncountedSafes } from './UncountedSafes.tsx'

/** Everyone's part of the company with every right to shares counted. */
export function FullyDilutedCapTableView({
  capital,
  basis,
  onBasisChange,
  onOpen,
}: CapTableViewProps) {
  const { company, format } = useEquity()
  const { formatPercent } = useFigures()
  const [order, setOrder] = useState('groups')
  const [search, setSearch] = useState('')
  const table = capital.data?.table
  const issuedOnly = capital.data?.issuedOnly ?? false
  const isSearching = search.trim() !== ''
  const grouped = order === 'groups' && !isSearching

  const lines = useMemo(() => {
    if (!table || grouped) return table && groupedLines(table)
    return allRows(table)
      .filter(({ name }) => matchesSearch(search, [name]))
      .sort((a, b) => b.totalSecurities - a.totalSecurities)
      .map(holderLine)
  }, [table, grouped, search])

  const columns = useMemo(
    () =>
      fullyDilutedRowCells({
        formatNumber: format.formatNumber,
        formatPercent,
        grouped,
        total: isSearching ? undefined : table?.total,
        issuedOnly,
      }),
    [table, grouped, isSearching, issuedOnly, format, formatPercent],
  )

  const exportTable: Command = {
    id: 'captable.export',
    label: 'Export CSV',
    icon: Download,
    group: 'Cap table',
    // The file names fully diluted figures, which issued shares alone don't give.
    available: table !== undefined && !issuedOnly,
    run: () => table && exportFullyDilutedCsv(table, company.name),
  }
  useCommands([exportTable])

  const parts = table?.groups.map(({ key, label, subtotal }, position) => ({
    id: key,
    label,
    value: subtotal.totalSecurities,
    text: `${format.formatNumber(subtotal.totalSecurities)} securities`,
    color: sliceColor({ isPool: key === 'pool' }, position),
  }))

  return (
    <>
      <Toolbar>
        <SearchField label="Search holders" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Order"
          value={order}
          onValueChange={setOrder}
          options={[
            { value: 'groups', label: 'Groups' },
            { value: 'list', label: 'List' },
          ]}
        />
        <AsConvertedSwitch
          capital={capital.data}
          checked={basis === 'converted'}
          onCheckedChange={(converted) => onBasisChange(converted ? 'converted' : 'diluted')}
        />
        {!issuedOnly && <CommandButton command={exportTable} size="sm" className="ml-auto" />}
      </Toolbar>
      {basis === 'converted' && capital.data && <UncountedSafes capital={capital.data} />}
      {parts && parts.length > 0 && (
        <div className="flex flex-col gap-2">
          <StackedBar label="Ownership by group" parts={parts} />
          <Legend parts={parts.map(({ text, ...part }) => part)} />
        </div>
      )}
      <DataTable
        label="Holders"
        columns={columns}
        rows={lines}
        query={capital}
        rowId={(line) => line.id}
        onOpen={(line) => line.kind === 'holder' && line.row.type !== 'pool' && onOpen(line.id)}
        fill
        className="[&_tr:has([data-heading])]:bg-muted"
        empty={
          <EmptyState
            icon={Users}
            title={isSearching ? 'Nobody by that name' : 'No holders yet'}
            description={isSearching ? undefined : 'Everyone with shares or a right to them.'}
          />
        }
      />
    </>
  )
}
