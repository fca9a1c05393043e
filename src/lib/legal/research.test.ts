import { expect, it } from 'vitest'
import { workTime } from '../../../tests/ground/workTime.ts'
import { decisionsIn } from './decisions.ts'
import { countPractice, loadOf, onSchedule } from './figures.ts'
import { groupTime, type LegalTimeEntry } from './hours.ts'
import { answerLegalResearchQuery } from './research.ts'

it('chooses a sample answer by the words of the question', () => {
  const titles = (question: string) => answerLegalResearchQuery(question).citations[0]!.title
  const [contract, gdpr, ai, force, general] = [
    'A breach of GDPR',
    'A data subject asks',
    'Copyright in training data',
    'The pandemic came',
    'A contract with my neighbour',
  ].map(titles)
  expect(new Set([contract, gdpr, ai, force, general]).size).toBe(5)
  expect(titles('A contract with a company')).toBe(contract)
  expect(titles('Who has the copyright?')).toBe(general)
})

it('keeps apart the hours of two matters with one name', () => {
  const entry = (id: string, matter_id: string, more: object = {}): LegalTimeEntry => ({
    id,
    matter_id,
    matter: 'Lease',
    user_id: null,
    date: '2027-01-04',
    description: '',
    duration_minutes: 90,
    billable: true,
    rate: 300,
    billed: false,
    ...more,
  })
  const time = groupTime([entry('a', 'x'), entry('b', 'y', { billable: false }), entry('c', 'x')])
  expect(time.matters).toMatchObject([
    { id: 'x', count: 2, minutes: 180, value: 900 },
    { id: 'y', count: 1, minutes: 90, value: 0 },
  ])
})

it('counts a matter as late from the day after', () => {
  const matter = { status: 'active', practice_area: 'ip', opened_on: '2027-01-02', closed_on: null }
  const date = { starts_on: '2027-01-04', done_at: null }
  const matters = [
    { id: 'a', ...matter },
    { id: 'b', ...matter },
  ]
  const on = (today: string) =>
    onSchedule(countPractice(matters, [{ matter_id: 'a', ...date }], 0, today))
  expect([on('2027-01-04'), on('2027-01-05')]).toEqual([100, 50])
  expect([loadOf(46, 48), loadOf(38, 48), loadOf(60, 48)]).toEqual([96, 79, 125])
})

it('names the decisions in a text without the words that lead to them', () => {
  const text =
    'See Kel Kim v. Central Markets, 70 N.Y.2d 900. But see In re Umbra and [2019] UKSC 5.'
  expect(decisionsIn(text)).toEqual([
    'Kel Kim v. Central Markets',
    '70 N.Y.2d 900',
    'In re Umbra',
    '[2019] UKSC 5',
  ])
  // Elsewhere courts are quoted by file numbers and collections, and a date or a fraction is neither.
  const quoted = ['VIII ZR 123/19', '1 BvR 357/05', 'NJW 2019, 345', '14-12.345', '4A_123/2020']
  quoted.push('T-201/04', 'ECLI:EU:C:2019:123', '2020 SCC 5', 'R (Miller) v Prime Minister')
  expect(quoted.flatMap((name) => decisionsIn(`So ${name}, said on 12/03/2020.`))).toEqual(quoted)
  // Nor does a text that is made to take long hold up everybody else.
  const start = workTime()
  expect(decisionsIn(`1 ${'A'.repeat(20_000)}`)).toEqual([])
  expect(workTime() - start).toBeLessThan(1000)
})
