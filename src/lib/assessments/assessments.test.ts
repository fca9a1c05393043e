import { expect, it } from 'vitest'
import { deriveCompetencyProfile, measuredProfile } from './competencies.ts'
import { generateIqItems } from './iqItems.ts'
import { gradeForPercentage, resultReport, scoreDistribution } from './results.ts'
import {
  buildSkillProfile,
  comparisonRadarValues,
  scorecardCompetencies,
} from './sampleProfiles.ts'

const sections = (section_scores: object) => ({ percentage: 0, total_score: 0, section_scores })

it('says of people only what a section measured', () => {
  expect(measuredProfile([{ percentage: 75, total_score: 10, section_scores: {} }])).toEqual({})
  const two = [sections({ 'Verbal Reasoning 2': 120 }), sections({ Verbal: { score: 61 } })]
  expect(measuredProfile(two)).toEqual({ communication: 81 })
})

it.each([
  ['Coding', 'analytical'],
  ['Analytical Logic', 'problem_solving'],
  ['Communication Technology', 'technical'],
  ['Unique Puzzles', 'cognitive'],
])('takes the section “%s” for %s', (name, competency) => {
  expect(measuredProfile([sections({ [name]: 50 })])).toEqual({ [competency]: 50 })
})

it('estimates a competency profile as agreed', () => {
  const estimate = { percentage: 75, total_score: 10, section_scores: null }
  expect(Object.values(deriveCompetencyProfile([estimate]))).toEqual([
    68, 81, 81, 81, 71, 74, 79, 77,
  ])
  const first = { percentage: 60, total_score: 0 }
  expect(deriveCompetencyProfile([first, sections({ Leadership: 90 })]).leadership).toBe(80)
  expect(new Set(Object.values(deriveCompetencyProfile([])))).toEqual(new Set([0]))
})

it('makes samples as agreed', () => {
  expect(comparisonRadarValues({ a: 80, b: 60, c: 'x' })).toEqual([80, 60, 50, 80, 60, 50, 80, 60])
  expect(buildSkillProfile({ a: 80, b: 60.4, c: 71.5 })).toEqual([80, 60, 72, 80, 60, 72, 80, 60])
  const columns = (key: string) => [
    scorecardCompetencies(key).map(({ score }) => score),
    scorecardCompetencies(key).map(({ benchmark }) => benchmark),
  ]
  expect(columns('abc')).toEqual([
    [43, 46, 49, 52, 55, 58],
    [71, 83, 70, 82, 69, 81],
  ])
  expect(columns('zzzzzz')).toEqual([
    [88, 81, 74, 67, 60, 53],
    [61, 78, 70, 62, 79, 71],
  ])
})

it('grades by inclusive bounds, and counts results in bands', () => {
  const letters = [100, 90, 89.9, 80, 70, 60, 50, 49.99].map((p) => gradeForPercentage(p).letter)
  expect(letters).toEqual(['A+', 'A+', 'A', 'A', 'B', 'C', 'D', 'F'])
  const results = [0, 20, 20.01, 40, 60, 80, 80.5, 100].map((percentage) => ({ percentage }))
  expect(scoreDistribution(results).map(({ count }) => count)).toEqual([2, 2, 1, 1, 2])
})

it('writes a result as plain text', () => {
  const result = {
    candidate_name: 'Ida',
    assessment_title: 'Developer',
    percentage: 55,
    passed: true,
    total_score: 11,
    max_score: 20,
    completed_at: null,
    section_scores: { Logic: 80, Verbal: 40.4, Data: 45 },
    ai_summary: null,
  }
  expect(resultReport(result).split('\n')).toEqual([
    'Assessment Report — Ida',
    'Assessment: Developer',
    'Score: 55% (D — Below Average)',
    'Status: PASSED',
    'Points: 11/20',
    '',
    'Section Scores:',
    '  Logic: 80%',
    '  Verbal: 40%',
    '  Data: 45%',
    '',
    'Top Strengths:',
    '  Logic: 80%',
    '',
    'Areas for Growth:',
    '  Verbal: 40%',
    '  Data: 45%',
  ])
  const whole = { ...result, completed_at: '2026-02-25T12:00:00Z', ai_summary: 'Good.\nGo on.' }
  expect(resultReport(whole)).toContain('Completed: February 25th, 2026')
  expect(resultReport(whole)).toMatch(/\n\nAI Summary:\nGood\.\nGo on\.$/)
})

it.each(['Pattern', 'Numerical', 'Verbal', 'Memory', 'Speed'])(
  'makes sums of the kind “%s” with one right answer among four',
  (domain) => {
    for (const item of generateIqItems(domain, 30)) {
      const numbers = (item.text.match(/\d+/g) ?? []).map(Number)
      const [p = 0, q = 0, r = 0] = numbers
      const value = { Pattern: r + q - p, Verbal: 2 * r, Memory: r }[domain] ?? p + q
      expect(item.options[item.correctIndex]).toBe(String(value))
      expect(new Set(item.options).size).toBe(4)
    }
    expect(generateIqItems(domain, 0)).toEqual([])
  },
)
