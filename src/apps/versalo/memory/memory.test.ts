/*
 * Checks the memory and the glossary together: likeness of texts, ranking, repair, finding terms
 * and judging a translation by them. Small builders supply complete records, so each case names
 * only what matters to it.
 */
import { expect, it } from 'vitest'
import {
  checkTermCompliance,
  findGlossaryMatches,
  type Term,
  termFinder,
} from '../terms/findTerms.ts'
import { type MemoryUnit, rankTmMatches, repairFuzzyMatch } from './matches.ts'
import { filterTmCandidates, tmSimilarity } from './similarity.ts'

// One of four letters differs in the third case, hence 75. In the long one, "word" and "one" are
// shared out of four distinct words, hence 50, where a comparison by letters would come out far
// higher.
it.each([
  ['Hello  World ', 'hello world', 100],
  ['', 'hello', 0],
  ['abcd', 'abce', 75],
  // Long texts are compared by their words.
  [`${'word '.repeat(150)}one two`, `${'word '.repeat(150)}one three`, 50],
])('compares %j with %j', (a, b, percent) => {
  expect(tmSimilarity(a, b)).toBe(percent)
})

const unit = (id: string, source_text: string, more: Partial<MemoryUnit> = {}): MemoryUnit => ({
  id,
  source_text,
  target_text: source_text.toUpperCase(),
  quality_score: 70,
  usage_count: 0,
  project_id: null,
  ...more,
})

it('ranks matches by likeness, project, quality and use', () => {
  const units = [
    unit('used', 'Open the file', { usage_count: 9 }),
    unit('good', 'Open the file', { quality_score: 100 }),
    unit('own', 'Open the file', { project_id: 'p' }),
    unit('near', 'Open the fila'),
    unit('far', 'Something else'),
  ]
  const ids = (preferSameProject?: string) =>
    rankTmMatches('open the file', units, { preferSameProject }).map(({ entry }) => entry.id)
  // "good" leads by quality, and "used" passes "own" by its nine uses. "near" comes last because
  // likeness goes before all else, and "far" falls below the minimum of 50.
  expect(ids()).toEqual(['good', 'used', 'own', 'near'])
  expect(ids('p')).toEqual(['own', 'good', 'used', 'near'])
  expect(filterTmCandidates('open it', units)).toHaveLength(4)
  // No unit contains either of these words, and still all five stay.
  expect(filterTmCandidates('is it', units)).toHaveLength(5)
})

it('repairs a similar translation where its words tell how', () => {
  expect(repairFuzzyMatch('Page 7 of Berlin', 'Page 3 of Berlin', 'Seite 3 von Berlin')).toEqual({
    repairedText: 'Seite 7 von Berlin',
    changeCount: 1,
    confidence: 95,
  })
  // The new name takes the capitals of the word it replaces, and only the first occurrence is
  // changed.
  expect(repairFuzzyMatch('Dear Ann', 'Dear BEN', 'Liebe BEN und Ben')?.repairedText).toBe(
    'Liebe ANN und Ben',
  )
  // "blue" does not occur in the German text, so nothing can be swapped.
  expect(repairFuzzyMatch('The red car', 'The blue car', 'Das blaue Auto')).toBeUndefined()
  // Five words against one differ by four, over the limit of three.
  expect(repairFuzzyMatch('a b c d e', 'a', 'a')).toBeUndefined()
})

const term = (source_term: string, target_term = '', more: Partial<Term> = {}): Term => ({
  id: source_term,
  source_term,
  target_term,
  is_forbidden: false,
  case_sensitive: false,
  exact_match: false,
  ...more,
})

// The longer term wins over one within it, and the results keep the spelling of the text. The
// capital "İ" grows by a unit when lower-cased, so positions taken from the lower-cased text would
// be off.
it.each([
  [['data', 'data room'], 'The Data Room', ['Data Room']],
  [['api'], 'API and apis', ['API', 'api']],
  [['dosya'], 'İki dosya', ['dosya']],
  [[term('cat', '', { exact_match: true })], 'category, cat.', ['cat']],
  [[term('caf', '', { exact_match: true })], 'café', ['caf']],
  [[term('API', '', { case_sensitive: true })], 'api', []],
])('finds the terms %j in %j', (terms, text, found) => {
  const all = terms.map((each) => (typeof each === 'string' ? term(each) : each))
  const texts = (matches: { matchedText: string }[]) =>
    matches.map(({ matchedText }) => matchedText)
  // Both ways of searching must agree on each case.
  expect(texts(findGlossaryMatches(text, all))).toEqual(found)
  expect(texts(termFinder(all)(text))).toEqual(found)
})

it('says what a translation makes of the terms', () => {
  const forbidden = term('mail', 'E-Post', { is_forbidden: true })
  const matches = findGlossaryMatches('share by mail', [term('share', 'Anteil'), forbidden])
  const lists = (target: string) =>
    Object.entries(checkTermCompliance(target, matches)).flatMap(([name, list]) =>
      list.length ? [name] : [],
    )
  // An absent forbidden term is not reported as missing; only the allowed one is.
  expect(lists('')).toEqual(['missing'])
  expect(lists('Der anteil')).toEqual(['compliant'])
  expect(lists('Anteil per E-Post')).toEqual(['forbidden', 'compliant'])
})
