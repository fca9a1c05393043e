/*
 * Turns the figures of a note conversion into short remarks, each with a hue, a title and a text.
 * The first three depend on a condition and the last is there for every conversion, so the list is
 * never empty. The caller brings the written valuation, the percent formatter and the names
 * without a cap.
 */
import type { Hue } from '../../parts/looks.ts'
import type { NoteConversionSummary } from '../estimates/computeNoteConversions.ts'

export interface ConversionInsight {
  hue: Hue
  title: string
  text: string
}

interface InsightOptions {
  /** The valuation, written out. */
  preMoney: string
  /**
   * Gets 12.5 for 12.5 percent, not 0.125; the thresholds below are on the same scale.
   */
  percent: (value: number) => string
  /** Whose notes have no cap. */
  uncapped: readonly string[]
  roundName?: string
}

const listOf = (names: readonly string[]) => names.join(', ')

/** What stands out about a conversion. */
export function conversionInsights(
  {
    conversions,
    dilutionFromConvertibles,
    dilutionFromNewRaise,
    foundersPct,
  }: NoteConversionSummary,
  { preMoney, percent, uncapped, roundName = 'Series A' }: InsightOptions,
): ConversionInsight[] {
  // The method tells which price was used, not which terms a note has: one with a cap may still
  // convert at its discount. That is why uncapped comes in separately.
  const capped = conversions.filter(({ method }) => method === 'cap').map(({ holder }) => holder)
  // A condition that fails leaves false in its place, which the filter at the end takes out.
  const insights: (ConversionInsight | false)[] = [
    capped.length > 0 && {
      hue: 'amber',
      title: `${capped.length} note(s) converting at cap`,
      text: `At ${preMoney} pre-money, ${listOf(capped)} convert at their valuation cap — they're getting a better deal than the discount rate. This is typical when your valuation significantly exceeds the cap.`,
    },
    dilutionFromConvertibles > 3 && {
      hue: 'red',
      title: 'Convertible dilution above 3%',
      text: `Total convertible dilution is ${percent(dilutionFromConvertibles)}. Consider negotiating with note holders to convert at a higher cap or offering equity instead to reduce this impact.`,
    },
    uncapped.length > 0 && {
      hue: 'red',
      title: `${uncapped.length} uncapped note(s)`,
      text: `${listOf(uncapped)} have no valuation cap. At lower valuations these convert favorably for the company, but they always convert at the discount rate regardless of valuation.`,
    },
    {
      hue: 'emerald',
      title: 'Optimal valuation range',
      text: `At ${preMoney}, total dilution (convertibles + ${roundName}) is ${percent(dilutionFromConvertibles + dilutionFromNewRaise)}, leaving founders with ${percent(foundersPct)}. This is ${foundersPct > 60 ? 'healthy' : 'tight'} for a ${roundName} round.`,
    },
  ]
  return insights.filter((insight) => insight !== false)
}
