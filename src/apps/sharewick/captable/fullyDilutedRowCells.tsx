import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import type { FullyDilutedCapTable, FullyDilutedRow } from '#lib/equity/fullyDiluted.ts'

/** A line of the table: a group's heading, one of its holders, or what they hold together. */
export type Line = { id: string } & (
  | { kind: 'heading'; label: string; count: number }
  | { kind: 'holder' | 'subtotal'; row: FullyDilutedRow }
)

export const holderLine = (row: FullyDilutedRow): Line => ({ id: row.id, kind: 'holder', row })

export const groupedLines = ({ groups }: FullyDilutedCapTable): Line[] =>
  groups.flatMap(({ key, label, rows, subtotal }): Line[] => [
    { id: `heading-${key}`, kind: 'heading', label, count: rows.length },
    ...rows.map(holderLine),
    { id: `subtotal-${key}`, kind: 'subtotal', row: subtotal },
  ])

interface CellOptions {
  formatNumber: (value: number) => string
  formatPercent: (value: number) => string
  /** Without groups, the lines can be sorted. */
  grouped: boolean
  /** Stands below the lines while all of them are shown. */
  total: FullyDilutedRow | undefined
  /** Only shares are known, no rights to them. */
  issuedOnly: boolean
}

export function fullyDilutedRowCells({
  formatNumber,
  formatPercent,
  grouped,
  total,
  issuedOnly,
}: CellOptions): Column<Line>[] {
  const figure = (
    id: string,
    header: string,
    amountOf: (row: FullyDilutedRow) => number,
    write: (value: number) => string,
    width = 100,
  ): Column<Line> => {
    const textOf = (row: FullyDilutedRow) => (amountOf(row) === 0 ? '—' : write(amountOf(row)))
    return {
      id,
      header,
      align: 'right',
      width,
      sort: grouped ? undefined : (line) => (line.kind === 'heading' ? null : amountOf(line.row)),
      cell: (line) => {
        if (line.kind === 'heading') return null
        const text = textOf(line.row)
        return line.kind === 'subtotal' ? <strong>{text}</strong> : text
      },
      total: total && (() => textOf(total)),
    }
  }
  const shares = figure('shares', 'Shares', (row) => row.outstandingShares, formatNumber)
  const ownership = figure('ownership', 'Ownership', (row) => row.ownershipPct, formatPercent, 118)
  const voting = figure('voting', 'Voting', (row) => row.votingPct, formatPercent)
  const holder: Column<Line> = {
    id: 'holder',
    header: 'Holder',
    width: 260,
    sort: grouped ? undefined : (line) => (line.kind === 'heading' ? null : line.row.name),
    cell: (line) => <HolderCell line={line} indented={grouped} />,
    total: total && (() => 'Total'),
  }
  if (issuedOnly) return [holder, shares, ownership, voting]
  return [
    holder,
    figure('securities', 'Securities', (row) => row.totalSecurities, formatNumber, 118),
    figure('diluted', 'Fully diluted', (row) => row.fullyDilutedPct, formatPercent, 136),
    ownership,
    voting,
    shares,
    figure('options', 'Options', (row) => row.outstandingOptions, formatNumber),
  ]
}

function HolderCell({ line, indented }: { line: Line; indented: boolean }) {
  if (line.kind === 'heading') {
    return (
      <span data-heading>
        <span className="font-semibold">{line.label}</span>
        <span className="ml-2 text-muted-foreground tabular-nums">{line.count}</span>
      </span>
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
