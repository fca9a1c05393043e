/*
 * Multiplies two level weights into a risk score and maps that score to a labelled, coloured band:
 * medium times critical is 2 × 4 = 8, which is High.
 */
import type { hues } from '../../parts/styles.ts'

const weights = { low: 1, medium: 2, high: 3, critical: 4 }

/** How likely something is, or how bad it would be. */
export type RiskLevel = keyof typeof weights

/** From 1 to 16. */
export const riskScore = (likelihood: RiskLevel, impact: RiskLevel): number =>
  weights[likelihood] * weights[impact]

/**
 * Must stay in descending order, because the first threshold reached wins.
 */
const bands: readonly (readonly [from: number, label: string, hue: keyof typeof hues])[] = [
  [12, 'Critical', 'red'],
  [8, 'High', 'orange'],
  [4, 'Medium', 'amber'],
  [-Infinity, 'Low', 'emerald'],
]

export function riskScoreBand(score: number): { label: string; hue: keyof typeof hues } {
  // NaN fails even the -Infinity test, so the fallback gives it the last band.
  const [, label, hue] = bands.find(([from]) => score >= from) ?? bands.at(-1)!
  return { label, hue }
}
