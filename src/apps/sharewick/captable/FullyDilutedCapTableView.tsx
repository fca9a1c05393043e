import { ChartPie, Download } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { FullyDilutedCapTable, FullyDilutedRow } from '#lib/equity/fullyDiluted.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { exportFullyDilutedCsv } from './exportFullyDilutedCsv.ts'
import type { CapTableViewProps } from './useCapTable.ts'

/** A line of the table: a group's heading, one of its holders, or what they hold together. */
type Line = { id: string } & (
  | { kind: 'heading'; label: string; count: number }
  | { kind: 'holder' | 'subtotal'; row: FullyDilutedRow }
)

const holderLine = (row: FullyDilutedRow): Line => ({ id: row.id, kind: 'holder', row })

const groupedLines = ({ groups }: FullyDilutedCapTable): Line[] =>
  groups.flatMap(({ key, label, rows, subtotal }): Line[] => [
    { id: `heading-${key}`, kind: 'heading', label, count: rows.length },
    ...rows.map(holderLine),
    { id: `subtotal-${key}`, kind: 'subtotal', row: subtotal },
  ])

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
  const wanted = search.trim().toLowerCase()
  const flat = order === 'list' || wanted !== ''

  const lines = useMemo(() => {
    if (!table) return undefined
    if (!flat) return groupedLines(table)
    return table.groups
      .flatMap(({ rows }) => rows)
      .filter(({ name }) => name.toLowerCase().includes(wanted))
      .sort((a, b) => b.totalSecurities - a.totalSecurities)
      .map(holderLine)
  }, [table, flat, wanted])

  const columns = useMemo<Column<Line>[]>(() => {
    const figure = (
      id: string,
      header: string,
      amountOf: (row: FullyDilutedRow) => number,
      write: (value: number) => string,
      width: number,
    ): Column<Line> => ({
      id,
      header,
      align: 'right',
      width,
      sort: flat ? (line) => (line.kind === 'heading' ? null : amountOf(line.row)) : undefined,
      cell: (line) => {
        if (line.kind === 'heading') return null
        const value = amountOf(line.row)
        const text = value === 0 ? '—' : write(value)
        return line.kind === 'subtotal' ? <strong>{text}</strong> : text
      },
      total: wanted || !table ? undefined : () => write(amountOf(table.total)),
    })
    return [
      {
        id: 'holder',
        header: 'Holder',
        sort: flat ? (line) => (line.kind === 'heading' ? null : line.row.name) : undefined,
        cell: (line) => <HolderCell line={line} indented={!flat} />,
        total: wanted ? undefined : () => 'Total',
      },
      figure('securities', 'Securities', (row) => row.totalSecurities, format.formatNumber, 120),
      figure('diluted', 'Fully diluted', (row) => row.fullyDilutedPct, formatPercent, 120),
      figure('ownership', 'Ownership', (row) => row.ownershipPct, formatPercent, 110),
      figure('voting', 'Voting', (row) => row.votingPct, formatPercent, 100),
      figure('shares', 'Shares', (row) => row.outstandingShares, format.formatNumber, 120),
      figure('options', 'Options', (row) => row.outstandingOptions, format.formatNumber, 120),
    ]
  }, [table, flat, wanted, format, formatPercent])

  const exportTable: Command = {
    id: 'captable.export',
    label: 'Export CSV',
    icon: Download,
    group: 'Cap table',
    available: table !== undefined,
    run: () => table && exportFullyDilutedCsv(table, company.name),
  }
  useCommands([exportTable])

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
        <Switch
          label="SAFEs as converted"
          checked={basis === 'converted'}
          onCheckedChange={(converted) => onBasisChange(converted ? 'converted' : 'diluted')}
        />
        <CommandButton command={exportTable} size="sm" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Holders"
        columns={columns}
        rows={lines}
        query={capital}
        rowId={(line) => line.id}
        onOpen={(line) => line.kind === 'holder' && line.row.type !== 'pool' && onOpen(line.id)}
        className="max-h-none min-h-40 flex-1 shrink"
        empty={<EmptyState icon={ChartPie} title="No holders" />}
      />
    </>
  )
}

function HolderCell({ line, indented }: { line: Line; indented: boolean }) {
  if (line.kind === 'heading') {
    return (
      <>
        <span className="font-semibold">{line.label}</span>
        <span className="ml-2 text-muted-foreground tabular-nums">{line.count}</span>
      </>
    )
  }
  if (line.kind === 'subtotal') return <strong className="pl-4">Subtotal</strong>
  const { name, convertedShares } = line.row
  return (
    <span title={name} className={cn(indented && 'pl-4')}>
      {name}
      {convertedShares > 0 && (
        <Badge tone="outline" className="ml-2">
          as-converted
        </Badge>
      )}
    </span>
  )
}
