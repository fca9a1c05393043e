import { clamp } from '../number.ts'
import { isObject, readObject } from '../read.ts'

/** Eight sides of a person, and the words by which the name of a test's section tells which of them it measured. */
export const competencies = {
  technical: { label: 'Technical', words: ['tech', 'code', 'programming'] },
  problem_solving: { label: 'Problem Solving', words: ['problem', 'logic'] },
  communication: { label: 'Communication', words: ['commun', 'verbal'] },
  analytical: { label: 'Analytical', words: ['analy', 'data', 'numer'] },
  cognitive: { label: 'Cognitive', words: ['cognit', 'iq', 'abstract', 'pattern'] },
  leadership: { label: 'Leadership', words: ['lead', 'manag'] },
  adaptability: { label: 'Adaptability', words: ['adapt', 'situational'] },
  attention_to_detail: { label: 'Attention to Detail', words: ['detail', 'accuracy'] },
}
export type Competency = keyof typeof competencies
export const competencyKeys = Object.keys(competencies) as Competency[]

interface ScoredSections {
  percentage?: number | null
  total_score?: number | null
  section_scores?: unknown
}
type Measured = Record<Competency, number[]>

/** The first whose word a section's name contains; whatever else it may be, it is taken for analytical. */
export function competencyOf(section: string): Competency {
  const name = section.toLowerCase().replace(/[^a-z_]/g, '')
  return (
    competencyKeys.find((key) => competencies[key].words.some((word) => name.includes(word))) ??
    'analytical'
  )
}

const nothing = (): Measured =>
  Object.fromEntries(competencyKeys.map((key) => [key, [] as number[]])) as Measured

function addSections(measured: Measured, { section_scores }: ScoredSections): void {
  for (const [section, entry] of Object.entries(readObject(section_scores))) {
    const value = isObject(entry) ? (entry.score ?? entry.percentage) : entry
    if (typeof value === 'number') measured[competencyOf(section)].push(clamp(value, 0, 100))
  }
}

const meanOf = (values: readonly number[]) =>
  Math.round(values.reduce((total, value) => total + value, 0) / values.length)

/** What tests have measured of somebody. A side that none of them touched has no value. */
export function measuredProfile(
  results: readonly ScoredSections[],
): Partial<Record<Competency, number>> {
  const measured = nothing()
  for (const result of results) addSections(measured, result)
  return Object.fromEntries(
    competencyKeys.flatMap((key) =>
      measured[key].length > 0 ? [[key, meanOf(measured[key])]] : [],
    ),
  )
}

/** The same with an estimate where nothing was measured. No screen shows it of a person. */
export function deriveCompetencyProfile(
  results: readonly ScoredSections[],
): Record<Competency, number> {
  const measured = nothing()
  for (const result of results) {
    addSections(measured, result)
    const { percentage, total_score } = result
    if (!percentage || percentage <= 0) continue
    for (const key of competencyKeys) {
      if (measured[key].length > 0) continue
      const codes = [...key].reduce((total, letter) => total + letter.charCodeAt(0), 0)
      const offset = ((7 * codes + 3 * (total_score ?? 0)) % 20) - 10
      measured[key].push(clamp(percentage + offset, 10, 100))
    }
  }
  return Object.fromEntries(
    competencyKeys.map((key) => [key, measured[key].length > 0 ? meanOf(measured[key]) : 0]),
  ) as Record<Competency, number>
}
