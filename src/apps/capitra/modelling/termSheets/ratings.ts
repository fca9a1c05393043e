import { CircleCheck, Equal, type LucideIcon, ShieldAlert, TriangleAlert } from 'lucide-react'
import { mean } from '#lib/number.ts'
import { looksOf } from '../../parts/looks.ts'

/** How a clause of a term sheet treats the founders, the kindest first. */
export const TERM_SHEET_RATINGS = looksOf<TermSheetRating, { icon: LucideIcon }>({
  founder_friendly: { label: 'Founder Friendly', hue: 'emerald', icon: CircleCheck },
  standard: { label: 'Standard', hue: 'blue', icon: Equal },
  investor_friendly: { label: 'Investor Friendly', hue: 'amber', icon: TriangleAlert },
  aggressive: { label: 'Aggressive', hue: 'rose', icon: ShieldAlert },
})
export type TermSheetRating = 'founder_friendly' | 'standard' | 'investor_friendly' | 'aggressive'

export const TERM_SHEET_CLAUSE_GROUPS = ['Economics', 'Governance', 'Rights', 'Other'] as const

const points: Record<TermSheetRating, number> = {
  founder_friendly: 100,
  standard: 70,
  investor_friendly: 35,
  aggressive: 0,
}

/** How kind a term sheet is to the founders, from 0 to 100; nothing before a clause was rated. */
export const founderScoreOf = (clauses: readonly { rating: string }[]): number | undefined =>
  clauses.length > 0
    ? Math.round(mean(clauses.map(({ rating }) => points[rating as TermSheetRating] ?? 50)))
    : undefined

/** How many clauses have each rating. */
export const countRatings = (clauses: readonly { rating: string }[]) =>
  Object.keys(TERM_SHEET_RATINGS).map((rating) => ({
    rating: rating as TermSheetRating,
    count: clauses.filter((clause) => clause.rating === rating).length,
  }))
