import { roundTo } from '../number.ts'

export interface ABVariant {
  id: string
  name: string
  description: string
  trafficPercent: number
  views: number
  submissions: number
  /** In percent, with one decimal. */
  conversionRate: number
  /** In seconds. */
  avgCompletionTime: number
  /** Of those who saw it, how many answered nothing, in percent. */
  bounceRate: number
  isControl?: boolean
  isWinner?: boolean
}

export const rateOf = (part: number, whole: number): number =>
  whole > 0 ? roundTo((part / whole) * 100, 1) : 0

/** The lift of a variant against the unchanged form, in percent. */
export const liftOf = (rate: number, control: number): number =>
  ((rate - control) / Math.max(control, 1)) * 100

/** How much of the normal distribution lies within so many deviations of its middle. */
function within(deviations: number): number {
  const t = 1 / (1 + 0.3275911 * (deviations / Math.SQRT2))
  const series =
    t *
    (0.254829592 + t * (-0.284496736 + t * (1.421413741 + t * (-1.453152027 + t * 1.061405429))))
  return 1 - series * Math.exp(-(deviations ** 2) / 2)
}

type Counted = Pick<ABVariant, 'views' | 'submissions'>

/** How sure it is that two variants really differ, in whole percent; 0 while nothing can be said. */
export function confidenceOf(a: Counted, b: Counted): number {
  if (a.views === 0 || b.views === 0) return 0
  const together = (a.submissions + b.submissions) / (a.views + b.views)
  const deviation = Math.sqrt(together * (1 - together) * (1 / a.views + 1 / b.views))
  if (!(deviation > 0)) return 0
  const distance = Math.abs(a.submissions / a.views - b.submissions / b.views) / deviation
  return Math.floor(within(distance) * 100)
}
