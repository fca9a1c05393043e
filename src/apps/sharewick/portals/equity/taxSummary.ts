import { addDays, type Day } from '#lib/day.ts'
import type { ExerciseEvent, PersonEquity } from '#lib/equity/personEquity.ts'
import { sum } from '#lib/number.ts'
import { normalizeRegion } from '../../frame/settings/detectRegion.ts'

/** The number that a date begins with. */
export const yearOf = (date: string | null | undefined): number | undefined =>
  date ? Number(date.slice(0, 4)) : undefined

interface TaxSummary {
  year: number
  sharesVested: number
  exercises: ExerciseEvent[]
  sharesExercised: number
  bargain: Record<ExerciseEvent['kind'], number>
  /** 28 % of the ISO bargain element. */
  amtPreference: number
  /** 37 % of the NSO bargain element. */
  incomeCeiling: number
  longTermToday: number
  longTermSoon: number
}

/**
 * Whether the figures of US tax say anything to someone: their company sits there, and their device doesn't
 * stand on another continent.
 */
export const paysUsTax = (
  region: string | null,
  timeZone = new Intl.DateTimeFormat().resolvedOptions().timeZone,
): boolean =>
  normalizeRegion(region) === 'us' && !/^(Africa|Asia|Australia|Europe|Indian)\//.test(timeZone)

type TaxFacts = Pick<PersonEquity, 'today' | 'vests' | 'exercises'>

/** The years in which something happened, and this one, the latest first. */
export function taxYears({ today, vests, exercises }: TaxFacts): number[] {
  const years = [today, ...[...vests, ...exercises].map(({ date }) => date)].map(yearOf)
  return [...new Set(years)].filter((year) => year !== undefined).sort((a, b) => b - a)
}

export function summarizeTaxYear({ today, vests, exercises }: TaxFacts, year: number): TaxSummary {
  const inYear = exercises.filter(({ date }) => yearOf(date) === year)
  const bargainOf = (kind: ExerciseEvent['kind']) =>
    sum(inYear.filter((event) => event.kind === kind).map((event) => event.bargainElement))
  const bargain = { iso: bargainOf('iso'), nso: bargainOf('nso'), other: bargainOf('other') }
  const sharesFrom = (fits: (day: Day) => boolean) =>
    sum(exercises.filter((event) => fits(event.longTermFrom)).map((event) => event.shares))
  return {
    year,
    sharesVested: sum(vests.filter(({ date }) => yearOf(date) === year).map((vest) => vest.shares)),
    exercises: inYear,
    sharesExercised: sum(inYear.map(({ shares }) => shares)),
    bargain,
    amtPreference: bargain.iso * 0.28,
    incomeCeiling: bargain.nso * 0.37,
    longTermToday: sharesFrom((day) => day <= today),
    longTermSoon: sharesFrom((day) => day > today && day <= addDays(today, 90)),
  }
}

/** A description is other people's text: one that a spreadsheet would take for a formula stays text. */
const quoted = (text: string | null) =>
  `"${(text ?? '').replace(/^[=+\-@\t\r]/, "'$&").replaceAll('"', '""')}"`

/** Elsewhere than in the United States, the gain is one figure, and its tax is left to the country. */
export function taxSummaryCsv(name: string, summary: TaxSummary, isUs = true): string {
  const { year, bargain, exercises } = summary
  return [
    `Tax centre summary — ${name} — ${year}`,
    '',
    'Metric,Value',
    `Shares vested in ${year},${summary.sharesVested}`,
    `Options exercised in ${year},${summary.sharesExercised}`,
    ...(isUs
      ? [
          `ISO bargain element,${bargain.iso.toFixed(2)}`,
          `NSO bargain element,${bargain.nso.toFixed(2)}`,
          `Unclassified bargain element,${bargain.other.toFixed(2)}`,
          `Estimated AMT preference (28% on ISO bargain),${summary.amtPreference.toFixed(2)}`,
          `Estimated ordinary-income ceiling (37% on NSO),${summary.incomeCeiling.toFixed(2)}`,
          `Shares eligible for long-term capital gains (today),${summary.longTermToday}`,
          `Shares becoming LTCG-eligible within 90 days,${summary.longTermSoon}`,
        ]
      : [`Gain when exercising,${sum(Object.values(bargain)).toFixed(2)}`]),
    '',
    'Exercise events',
    'Date,Description,Shares',
    ...exercises.map(
      ({ date, description, shares }) => `${date},${quoted(description)},${shares || 0}`,
    ),
  ].join('\n')
}
