import { Landmark, Layers, Tag, TrendingDown } from 'lucide-react'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { founderDilution } from './useOutcomes.ts'
import { usePoints } from './usePoints.ts'

/** What the rounds come to, in four figures and in words. */
export function RoundFigures({ result }: { result: RoundScenario }) {
  const { format } = useEquity()
  const { formatPercent, formatRoundPrice } = useFigures()
  const formatPoints = usePoints()
  const { roundResults, currentShares, finalShares } = result
  const last = roundResults.at(-1)
  if (!last) return null

  const price = formatRoundPrice(last.pricePerShare)
  const postMoney = format.formatCurrency(last.postMoneyValuation)
  const whole = (shares: number) => format.formatNumber(Math.round(shares))
  const dilution = founderDilution(result)
  const rounds = plural(roundResults.length, 'round')

  return (
    <div className="@container">
      <div className="grid @2xl:auto-cols-fr @2xl:grid-flow-col @2xl:grid-cols-none grid-cols-2 gap-3">
        <KpiCard
          label="Post-Money (Final)"
          value={last.postMoneyValuation}
          formattedValue={postMoney}
          exact
          icon={Landmark}
          subtitle={`after ${rounds}`}
        />
        <KpiCard
          label="Founder Dilution"
          value={dilution}
          formattedValue={`−${formatPoints(dilution)}`}
          exact
          icon={TrendingDown}
          subtitle="ownership given up"
          emptyHint="No founder dilution"
        />
        <KpiCard
          label="Implied Price/Share"
          value={last.pricePerShare}
          formattedValue={price}
          exact
          icon={Tag}
          subtitle={`${last.round.name} pricing`}
        />
        <KpiCard
          label="New Shares"
          value={finalShares - currentShares}
          formattedValue={whole(finalShares - currentShares)}
          exact
          icon={Layers}
          subtitle={`${whole(currentShares)} → ${whole(finalShares)}`}
        />
      </div>
      <p className="mt-3">
        Founders will be diluted by <b className="font-semibold">{formatPercent(dilution)}</b>{' '}
        across {rounds}. Final implied valuation: <b className="font-semibold">{postMoney}</b> at{' '}
        <b className="font-semibold">{price}/share</b>.
      </p>
    </div>
  )
}
