import { simulateRounds } from '#lib/equity/scenarios/simulateRounds.ts'
import { seriesA } from '../content/example.ts'
import { formatPercent, formatPrice, formatUsd } from '../figures.ts'
import { CalculatorSheet } from './kit/CalculatorSheet.tsx'
import { LabeledNumberInput, StatCard } from './kit/fundCalculatorKit.tsx'
import { useInputs } from './kit/useInputs.ts'

export function OptionPoolShuffleCalc() {
  const [values, field] = useInputs({
    preMoney: seriesA.preMoney,
    raised: seriesA.raised,
    shares: 10_140_844,
    pool: 10,
  })
  const withPool = (poolTiming: 'pre_money' | 'post_money') =>
    simulateRounds(values.shares, [
      {
        id: 'round',
        name: 'Round',
        raiseAmount: values.raised,
        preMoneyValuation: values.preMoney,
        optionPoolExpansion: values.pool,
        poolTiming,
      },
    ]).roundResults[0]!
  const before = withPool('pre_money')
  const after = withPool('post_money')
  const yours = (round: typeof before) => values.shares / round.postMoneyShares
  return (
    <CalculatorSheet
      inputs={
        <>
          <LabeledNumberInput label="Pre-money $" step={500_000} {...field('preMoney')} />
          <LabeledNumberInput label="New money $" step={100_000} {...field('raised')} />
          <LabeledNumberInput label="Shares before" format="int" {...field('shares')} />
          <LabeledNumberInput
            label="New option pool %"
            hint="Of all shares after the round"
            {...field('pool')}
          />
        </>
      }
      results={
        before.pricePerShare > 0 ? (
          <>
            <StatCard
              label="Real pre-money"
              value={formatUsd(before.pricePerShare * values.shares)}
              tone="warning"
              sub="What your own shares are priced at, with the pool made first"
            />
            <StatCard
              label="Price, pool first"
              value={formatPrice(before.pricePerShare)}
              sub={`You keep ${formatPercent(yours(before))}`}
            />
            <StatCard
              label="Price, pool after"
              value={formatPrice(after.pricePerShare)}
              sub={`You keep ${formatPercent(yours(after))}`}
            />
          </>
        ) : (
          <StatCard
            label="No such round"
            value="—"
            tone="warning"
            sub="The pool and the new investors would leave nothing for today’s holders."
          />
        )
      }
      note="“You” are all of today’s holders together. A pool made before the money comes out of their shares alone; made after, the new investors pay their part."
    />
  )
}

export default OptionPoolShuffleCalc
