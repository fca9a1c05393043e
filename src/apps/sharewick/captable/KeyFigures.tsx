import { Banknote, ChartPie, Landmark, Users } from 'lucide-react'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { toNumber } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { isConvertibleRound } from '../frame/notes/tagLines.ts'
import { useFigures } from '../parts/useFigures.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { Capital } from './useCapTable.ts'

/** The four figures that people ask for first. Rounds come oldest first. */
export function KeyFigures({ capital, rounds }: { capital: Capital; rounds: FundingRound[] }) {
  const { format } = useEquity()
  const { shortenMoney } = useFigures()
  const { table } = capital
  const holders = table.groups
    .flatMap(({ rows }) => rows)
    .filter(({ shareholderId }) => shareholderId)
  const closed = rounds.filter(({ status }) => status === 'closed')
  const raised = closed.reduce((sum, round) => sum + toNumber(round.raised_amount), 0)
  const valuations = closed
    .filter((round) => !isConvertibleRound(round.notes) && round.post_money_valuation > 0)
    .map(({ post_money_valuation: value }) => value)
  const [before, latest = 0] = [valuations.at(-2), valuations.at(-1)]
  return (
    <div className="grid grid-cols-4 gap-3">
      <KpiCard
        label="Fully diluted"
        value={table.fullyDilutedShares}
        formattedValue={format.formatNumber(table.fullyDilutedShares)}
        icon={ChartPie}
        subtitle={`${format.formatNumber(table.issuedShares)} issued`}
      />
      <KpiCard label="Holders" value={holders.length} icon={Users} subtitle="with shares" />
      <KpiCard
        label="Raised"
        value={raised}
        formattedValue={shortenMoney(raised)}
        icon={Banknote}
        subtitle={`in ${plural(closed.length, 'closed round')}`}
      />
      <KpiCard
        label="Post-money"
        value={latest}
        formattedValue={shortenMoney(latest)}
        icon={Landmark}
        trend={before ? { value: (latest / before - 1) * 100 } : undefined}
        sparkData={valuations}
      />
    </div>
  )
}
