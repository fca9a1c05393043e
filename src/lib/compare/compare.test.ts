import { expect, it } from 'vitest'
import { matchStakeholderEntity, stakeholderMatcher } from './matchStakeholder.ts'
import { normalizeEntityName, shorterNameFormScore, stripLegalSuffix } from './names.ts'
import { jaroSimilarity, levenshteinDistance } from './similarity.ts'

it('measures how alike two texts are', () => {
  expect(levenshteinDistance('kitten', 'sitting')).toBe(3)
  expect(levenshteinDistance('', 'abc')).toBe(3)
  // Worked out by hand: 6 letters match, "t" and "h" changed places.
  expect(jaroSimilarity('martha', 'marhta')).toBeCloseTo((1 + 1 + 5 / 6) / 3, 12)
  expect(jaroSimilarity('dixon', 'dicksonx')).toBeCloseTo((4 / 5 + 4 / 8 + 1) / 3, 12)
  expect([jaroSimilarity('ab', 'cd'), jaroSimilarity('', 'a'), jaroSimilarity('', '')]).toEqual([
    0, 0, 1,
  ])
})

it('reads names as words, whatever their marks', () => {
  expect(normalizeEntityName(" J.P. Müller-Ørsted & O'Brien ")).toBe('jp muller orsted and obrien')
  expect(stripLegalSuffix(normalizeEntityName('Lind Ventures L.L.C.'))).toBe('lind ventures')
  expect(stripLegalSuffix(normalizeEntityName('Bauer GmbH & Co. KG'))).toBe('bauer')
  // Hamada and Hamata are two people, and so are Ram and Rama.
  expect(['ハマダ', 'राम'].map(normalizeEntityName)).toEqual(['ハマダ', 'राम'])
  expect(shorterNameFormScore('a lind', 'ada t lind')).toBeCloseTo(2 / 3)
  expect(shorterNameFormScore('a lind', 'ada lind')).toBe(0)
  expect(shorterNameFormScore('ada x lind', 'ada t y lind')).toBe(0)
})

const party = (name: string, email?: string) => ({ name, email })

it.each([
  [party('', 'ADA@x.io'), party('Someone', 'ada@x.io '), 1, 'exact', ['Email matches exactly']],
  [party('Ada Lind'), party('Ada Teodora Lind'), 0.88 + 0.1 / 3, 'high', ['Shorter form']],
  [party('Dr. Ada Lind'), party('Ada Lind'), 0.97, 'strong', ['Name matches after stripping t']],
  [party('Lind Inc.'), party('LIND LLC'), 0.96, 'strong', ['Name matches after stripping legal']],
  [
    party('Ada Lind', 'ada@x.io'),
    party('Ada Lind', 'a@y.io'),
    0.7,
    'medium',
    ['Name matches exactly', 'Tokens 100%', 'Spelling 100%', 'Different email'],
  ],
  [party('Lind Ada'), party('Ada Lind'), 0.96, 'strong', ['Tokens 100% overlap']],
])('finds %o as %o', (named, candidate, confidence, level, reasons) => {
  const { best } = matchStakeholderEntity(named, [candidate])
  expect(best).toMatchObject({ candidate, level })
  expect(best?.confidence).toBeCloseTo(confidence, 10)
  for (const reason of reasons) expect(best?.reasons.join('; ')).toContain(reason)
})

it('keeps the order of equals, and finds nobody where there is nobody', () => {
  const twins = [1, 2, 3, 4, 5].map((id) => ({ id, name: 'Ada Lind' }))
  const { best, alternatives } = matchStakeholderEntity(party('Ada Lind'), twins)
  expect(best?.candidate.id).toBe(1)
  expect(alternatives.map(({ candidate }) => candidate.id)).toEqual([1, 2, 3])
  expect(matchStakeholderEntity(party('Bo Berg'), twins)).toEqual({ alternatives: [] })
  expect(matchStakeholderEntity(party(' '), twins)).toEqual({ alternatives: [] })
})

it('overlooks nobody when it passes over names that share too few letters', () => {
  const given = ['Ada', 'Adam', 'Jon', 'John', 'Jonathan', 'Maria', 'Mariya', 'B', 'Dr Bo', 'Li']
  const family = ['Lind', 'Lindt', 'Smith', 'Smyth', 'Lind Ventures Ltd', 'T Lind', 'Schmidt']
  const people = given.flatMap((first) => family.map((last) => ({ name: `${first} ${last}` })))
  const find = stakeholderMatcher(people)
  for (const named of people) {
    const all = find(named, { topN: 999, minConfidence: 0 }).alternatives
    expect(find(named, { topN: 999 }).alternatives).toEqual(
      all.filter(({ confidence }) => confidence >= 0.65),
    )
  }
})
