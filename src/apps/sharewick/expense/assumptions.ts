import { useMemo } from 'react'
import { defaultAssumptions, type FairValueAssumptions } from '#lib/grants/fairValue.ts'
import { clamp, roundTo } from '#lib/number.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { useEquitySettings } from '../frame/settings/useEquitySettings.ts'

export const attributions = [
  { value: 'straight_line', label: 'Straight line' },
  { value: 'graded', label: 'Graded' },
]

const settingsKey = 'stock_comp_expense'

/** Complete assumptions, whatever was stored. */
export function readAssumptions(value: unknown): FairValueAssumptions {
  const stored = readObject(value)
  const rate = (
    key: 'volatility' | 'riskFree' | 'dividendYield' | 'forfeitureRate',
    most: number,
  ) => clamp(readNumber(stored[key], defaultAssumptions[key] ?? 0), 0, most)
  const term = readNumber(stored.expectedTermYearsOverride, 0)
  return {
    volatility: rate('volatility', 5),
    riskFree: rate('riskFree', 1),
    dividendYield: rate('dividendYield', 1),
    forfeitureRate: rate('forfeitureRate', 1),
    attribution: stored.attribution === 'graded' ? 'graded' : defaultAssumptions.attribution,
    ...(term > 0 && { expectedTermYearsOverride: Math.min(term, 30) }),
  }
}

/** The company's own assumptions: everyone who looks at its expense sees the same figures. */
export function useAssumptions(companyId: string) {
  const { meta, updateMeta } = useEquitySettings(companyId)
  const stored = meta[settingsKey]
  return {
    assumptions: useMemo(() => readAssumptions(stored), [stored]),
    saveAssumptions: (next: FairValueAssumptions) => updateMeta({ [settingsKey]: next }),
  }
}

/** A fraction as people read it: 0.045 is 4.5 percent. */
export const toPercent = (fraction = 0): number => roundTo(fraction * 100, 10)

export const percentText = (fraction?: number): string => `${toPercent(fraction)}%`
