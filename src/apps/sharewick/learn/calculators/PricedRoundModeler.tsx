import { useState } from 'react'
import type { PoolTiming } from '#lib/equity/scenarios/scenarioRound.ts'
import { simulateRounds } from '#lib/equity/scenarios/simulateRounds.ts'
import { ProgressBars } from '../blocks/ProgressBars.tsx'
import { seriesA } from '../content/example.ts'
import { formatInteger, formatPercent, formatPrice, formatUsd } from '../figures.ts'
import { CalculatorSheet } from './kit/CalculatorSheet.tsx'
import { Choice } from './kit/Choice.tsx'
import { LabeledNumberInput, StatCard } from './kit/fundCalculatorKit.tsx'
import { useInputs } from './kit/useInputs.ts'

export function PricedRoundModelerCalc() {
  const [values, field] = useInputs({
    preMoney: seriesA.preMoney,
    raised: seriesA.raised,
    shares: 10_140_844,
    pool: 5,
  })
  const [poolTiming, setTiming] = useState<PoolTiming>('pre_money')
  const { roundResults } = simulateRounds(values.shares, [
    {
      id: 'round',
      name: 'Round',
      raiseAmount: values.raised,
      preMoneyValuation: values.preMoney,
      optionPoolExpansion: values.pool,
      poolTiming,
    },
  ])
  const round = roundResults[0]!
  const partOf = (shares: number) => shares / round.postMoneyShares
  const isPossible = round.pricePerShare > 0
  return (
    <CalculatorSheet
      inputs={
        <>
          <LabeledNumberInput label="Pre-money $" step={500_000} {...field('preMoney')} />
          <LabeledNumberInput label="New money $" step={100_000} {...field('raised')} />
          <LabeledNumberInput
            label="Shares before"
            format="int"
            hint="Fully diluted, with converted SAFEs"
            {...field('shares')}
          />
          <LabeledNumberInput
            label="New option pool %"
            hint="Of all shares after the round"
            {...field('pool')}
          />
          <Choice
            label="The pool is made"
            options={[
              { value: 'pre_money', label: 'Before' },
              { value: 'post_money', label: 'After' },
            ]}
            value={poolTiming}
            onValueChange={setTiming}
          />
        </>
      }
      results={
        isPossible ? (
          <>
            <StatCard
              label="Price per share"
              value={formatPrice(round.pricePerShare)}
              tone="primary"
            />
            <StatCard label="Post-money" value={formatUsd(round.postMoneyValuation)} />
            <StatCard label="New shares" value={formatInteger(round.newShares)} />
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
      details={
        isPossible && (
          <ProgressBars
            title="Who owns what after the round"
            items={[
              { label: 'Today’s holders', part: partOf(values.shares) },
              { label: 'New investors', part: partOf(round.newShares) },
              { label: 'New option pool', part: partOf(round.poolShares) },
            ].map(({ label, part }) => ({
              label,
              value: part * 100,
              display: formatPercent(part),
            }))}
          />
        )
      }
    />
  )
}

export default PricedRoundModelerCalc
