import type { ReactNode } from 'react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { missingRoundFigures, soldPercent } from '#lib/equity/rounds.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { writeNumber } from '#lib/numericText.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useColumns } from '../parts/useColumns.ts'
import type { FundingRound } from '../records/rounds.ts'
import { roundStatuses } from './roundStatuses.ts'

interface RoundsTableProps {
  /** Undefined while they load. */
  rounds: FundingRound[] | undefined
  query?: QueryState<unknown>
  onOpen: (round: FundingRound) => void
  rowCommands?: (round: FundingRound) => Command[]
  empty: ReactNode
}

/** The terms of each round, and what is still missing from them. */
export function RoundsTable({ rounds, query, onOpen, rowCommands, empty }: RoundsTableProps) {
  const { settings, format } = useEquity()
  const { money, price } = useColumns()

  const columns = useMemo<Column<FundingRound>[]>(
    () => [
      {
        id: 'name',
        header: 'Round',
        sort: (round) => round.name,
        cell: (round) => <RoundName round={round} />,
      },
      {
        id: 'status',
        header: 'Status',
        width: 100,
        sort: (round) => round.status,
        cell: ({ status }) => <StoredStatus status={status} words={roundStatuses} />,
      },
      money('raised', 'Raised', 145, (round) => round.raised_amount || null, { blank: '—' }),
      money('pre-money', 'Pre-money', 150, (round) => round.pre_money_valuation || null, {
        blank: '—',
      }),
      {
        id: 'post-money',
        header: 'Post-money',
        align: 'right',
        width: 170,
        cell: ({ notes, valuation_cap, post_money_valuation }) => {
          const convertible = isConvertibleRound(notes)
          const amount = convertible ? valuation_cap : post_money_valuation
          return amount ? `${format.formatCurrency(amount)}${convertible ? ' cap' : ''}` : '—'
        },
      },
      price('price', 'Price/share', 120, (round) => round.price_per_share || null, { blank: '—' }),
      {
        id: 'sold',
        header: 'Sold',
        align: 'right',
        width: 80,
        cell: (round) => {
          const sold = soldPercent(round, isConvertibleRound(round.notes))
          return sold === undefined ? '—' : `${writeNumber(sold.toFixed(1), settings.locale)}%`
        },
      },
    ],
    [format, settings.locale, money, price],
  )

  return (
    <DataTable
      label="Rounds"
      columns={columns}
      rows={rounds}
      query={query}
      rowId={(round) => round.id}
      onOpen={onOpen}
      rowCommands={rowCommands}
      empty={empty}
      className="[&_tbody_tr:nth-child(odd)]:not-hover:bg-background"
    />
  )
}

function RoundName({ round }: { round: FundingRound }) {
  const convertible = isConvertibleRound(round.notes)
  const missing = missingRoundFigures(round, convertible)
  return (
    <>
      <span className="font-medium">{round.name}</span>
      {convertible && <Badge className="ml-2">SAFE/Note</Badge>}
      {missing.length > 0 && (
        <span className="ml-2 text-warning text-xs">Missing {missing.join(', ')}</span>
      )}
    </>
  )
}
