import { useMemo } from 'react'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'
import { defaultAssumptions, type FairValueAssumptions } from '#lib/grants/fairValue.ts'
import { clamp, roundTo } from '#lib/number.ts'
import { readNumber, readObject, readOneOf } from '#lib/read.ts'
import type { RegionCode } from '../frame/settings/regionProfiles.ts'
import { useEquitySettings } from '../frame/settings/useEquitySettings.ts'

export const attributions = [
  { value: 'straight_line', label: 'Straight line' },
  { value: 'graded', label: 'Graded' },
]

const settingsKey = 'stock_comp_expense'

/** The standard that a company books its grants by. */
export const expenseStandard = (region: RegionCode): string =>
  region === 'us' ? 'ASC 718' : region === 'india' ? 'Ind AS 102' : 'IFRS 2'

/**
 * Complete assumptions, whatever was stored. Only US companies may spread a grant that vests in steps
 * evenly; the international standards want each step over its own time.
 */
export function readAssumptions(value: unknown, region: RegionCode = 'us'): FairValueAssumptions {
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
    attribution: readOneOf(
      stored.attribution,
      ['straight_line', 'graded'],
      region === 'us' ? 'straight_line' : 'graded',
    ),
    ...(term > 0 && { expectedTermYearsOverride: Math.min(term, 30) }),
  }
}

/** The company's own assumptions: everyone who looks at its expense sees the same figures. */
export function useAssumptions(companyId: string) {
  const { meta, settings } = useEquitySettings(companyId)
  const stored = meta[settingsKey]
  const { region } = settings
  const assumptions = useMemo(() => readAssumptions(stored, region), [stored, region])
  return { assumptions, standard: expenseStandard(region) }
}

/**
 * A grant is measured once. Grants from before the day keep what they were measured with, and only later
 * ones follow the new assumptions; the forfeiture rate is an estimate for all.
 */
export const saveAssumptions = (
  companyId: string,
  { forfeitureRate: _, ...before }: FairValueAssumptions,
  next: FairValueAssumptions,
  from: Day,
) =>
  write({
    run: () =>
      callDatabase('sharewick_save_assumptions', {
        p_company_id: companyId,
        p_before: before as Json,
        p_next: next as unknown as Json,
        p_from: from,
      }),
    changes: ['sharewick_settings', 'sharewick_option_grants'],
  })

/** A fraction as people read it: 0.045 is 4.5 percent. */
export const toPercent = (fraction = 0): number => roundTo(fraction * 100, 10)

export const percentText = (fraction?: number): string => `${toPercent(fraction)}%`
