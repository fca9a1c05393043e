/*
 * Puts the deal's score above a switch between three registers of comparisons. The choice lives in
 * local state, and only the chosen list is mounted.
 */
import { useState } from 'react'
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { EntryList } from '../../parts/EntryList.tsx'
import { comparableRounds, metricBenchmarks, termComparisons } from './benchmarks.ts'
import { DealScoreCard } from './DealScoreCard.tsx'

/**
 * The keys are both the values of the switch and the type of the state, and their order is the
 * order of the options. A new key also needs its own line in the markup below.
 */
const lists = { metrics: 'Figures', terms: 'Terms', rounds: 'Other rounds' } as const

/** The round beside the market. */
export default function DealBenchmarks() {
  const [shown, setShown] = useState<keyof typeof lists>('metrics')
  return (
    <>
      <SecondOfferContext value>
        <DealScoreCard />
      </SecondOfferContext>
      <SegmentedControl
        label="Compare"
        options={Object.entries(lists).map(([value, label]) => ({
          value: value as keyof typeof lists,
          label,
        }))}
        value={shown}
        onValueChange={setShown}
      />
      {shown === 'metrics' && <EntryList register={metricBenchmarks} />}
      {shown === 'terms' && <EntryList register={termComparisons} />}
      {shown === 'rounds' && <EntryList register={comparableRounds} />}
    </>
  )
}
