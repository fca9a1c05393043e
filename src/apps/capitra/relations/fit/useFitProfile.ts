import { useMemo } from 'react'
import { nameKey } from '#lib/text.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { competitors } from '../market/competitors.ts'
import type { FitProfile } from './scoreInvestorFit.ts'

const ladder = ['Pre-Seed', 'Seed', 'Series A', 'Series B', 'Series C']

/** What the company looks for in an investor, as its round and its list of competitors say. */
export function useFitProfile(): FitProfile {
  const { activeRound, scopeId } = useFundraiseState()
  const { rows } = competitors.records.useList(scopeId)
  return useMemo(() => {
    const { type, targetAmount, minCheckSize, maxCheckSize, currency, details } = activeRound
    const place = ladder.findIndex((step) => nameKey(step) === nameKey(type))
    return {
      sectors: details.sectors ?? [],
      // Where the round names no checks, a lead takes a fifth of it.
      targetCheck:
        minCheckSize && maxCheckSize ? (minCheckSize + maxCheckSize) / 2 : targetAmount / 5,
      competitors: rows.filter(({ category }) => category === 'direct').map(({ name }) => name),
      complements: [],
      currency,
      stages: [type || 'Seed', ladder[Math.max(0, place - 1)] ?? 'Seed'],
    }
  }, [activeRound, rows])
}
