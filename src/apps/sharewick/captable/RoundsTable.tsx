import type { ReactNode } from 'react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { missingRoundFigures, soldPercent } from '#lib/equity/rounds.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { isConvertibleRound } from '../frame/notes/tagLines.ts'
import { roundStatuses } from '../parts/roundStatuses.ts'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { FundingRound } from '../records/rounds.ts'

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
  const { format } = useEquity()
  const { formatPrice } = useFigures()

  const columns = useMemo<Column<FundingRound>[]>(() => {
    const money = (amount: number | null) =>
      amount && amount > 0 ? format.formatCurrency(amount) : '—'
    return [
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
      {
        id: 'raised',
        header: 'Raised',
        align: 'right',
        width: 145,
        sort: (round) => round.raised_amount,
        cell: (round) => money(round.raised_amount),
      },
      {
        id: 'pre-money',
        header: 'Pre-money',
        align: 'right',
        width: 150,
        sort: (round) => round.pre_money_valuation,
        cell: (round) => money(round.pre_money_valuation),
      },
      {
        id: 'post-money',
        header: 'Post-money',
        align: 'right',
        width: 170,
        cell: (round) => {
          if (!isConvertibleRound(round.notes)) return money(round.post_money_valuation)
          const cap = money(round.valuation_cap)
          return cap === '—' ? cap : `${cap} cap`
        },
      },
      {
        id: 'price',
        header: 'Price/share',
        align: 'right',
        width: 120,
        sort: (round) => round.price_per_share,
        cell: (round) => (round.price_per_share > 0 ? formatPrice(round.price_per_share) : '—'),
      },
      {
        id: 'sold',
        header: 'Sold',
        align: 'right',
        width: 80,
        cell: (round) => {
          const sold = soldPercent(round, isConvertibleRound(round.notes))
          return sold === undefined ? '—' : `${sold.toFixed(1)}%`
        },
      },
    ]
  }, [format, formatPrice])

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
