import { readObject } from '../read.ts'

// Values for samples and empty charts. No screen shows them of a person: of people only what was measured is said.

const between = (least: number, most: number) =>
  least + Math.floor(Math.random() * (most - least + 1))

/** The eight axes of a comparison, from values that repeat. */
export function comparisonRadarValues(scores: unknown): number[] {
  const values = Object.values(readObject(scores))
  return Array.from({ length: 8 }, (_, i) => {
    if (values.length === 0) return between(30, 69)
    const value = values[i % values.length]
    return typeof value === 'number' ? value : 50
  })
}

/** The same for a skill profile, in whole numbers. */
export function buildSkillProfile(scores: unknown): number[] {
  const values = Object.values(readObject(scores))
  return Array.from({ length: 8 }, (_, i) => {
    const value = values[i % values.length]
    return typeof value === 'number' ? Math.round(value) : between(45, 74)
  })
}

/** Six scores and what they are held against, the same for the same text. */
export function scorecardCompetencies(key: string): { score: number; benchmark: number }[] {
  let hash = 0
  for (let i = 0; i < key.length; i++) hash = (Math.imul(hash, 31) + key.charCodeAt(i)) | 0
  return [0, 1, 2, 3, 4, 5].map((place) => ({
    score: 40 + Math.abs((hash * (place + 1) * 137) % 55),
    benchmark: 60 + Math.abs((hash * (place + 3) * 53) % 25),
  }))
}
