/*
 * Checks that answers keep their meaning after a form has changed: in the CSV export, in the
 * summary counts and when an old version is restored. It also checks sums for single question
 * types, file names and the page size of the PDF. Most cases build questions with the shared
 * helper and pass plain counts to summarize, so no database or rendered component is needed.
 */
import { expect, it } from 'vitest'
import type { FormQuestion } from '#lib/forms/form.ts'
import { summarize } from '#lib/forms/summary.ts'
import { restoredFrom } from '../form/restoreVersion.ts'
import type { Form } from '../records/forms.ts'
import type { FormResponse } from '../records/responses.ts'
import { answerFileName } from './AnswerCell.tsx'
import { responsesCsv } from './exportResponses.ts'
import { pageFor, summaryFileName } from './exportSummaryPdf.ts'

/**
 * The type doubles as the id, so answers below are keyed by type, and two questions of one type
 * stand for two versions of the same question.
 */
const question = (type: string, more: Partial<FormQuestion> = {}): FormQuestion => ({
  id: type,
  type,
  title: type,
  required: false,
  ...more,
})

it('writes answers with the questions that they were given to, and no formula', () => {
  const rows = ['Speed', 'Price']
  // Matrix answers are stored as row index to column index. Read with this version, { 0: 0, 1: 1 }
  // gives Speed → Bad and Price → Good. In the later version index 0 means Price, so reading with
  // the wrong one would change what was said.
  const before = question('matrix', {
    validation: { matrixRows: rows, matrixColumns: ['Bad', 'Good'] },
  })
  // The first row is gone by now.
  const after = question('matrix', {
    validation: { matrixRows: ['Price'], matrixColumns: ['Bad', 'Good'] },
  })
  const text = question('short_text', { title: 'Your name' })
  // Holds just the fields that the export reads, hence the cast.
  const response = (version_id: string, answers: object, more: object = {}) =>
    ({
      version_id,
      answers,
      metadata: {},
      partial: false,
      device: null,
      submitted_at: '2027-01-02T10:00:00Z',
      ...more,
    }) as unknown as FormResponse
  // Device is passed before Type but comes after it in the file, since the fixed columns keep
  // their own order. The hidden response time is left out of head and rows alike.
  const csv = responsesCsv(
    [
      response('old', { short_text: '=HYPERLINK("http://x.example")', matrix: { 0: 0, 1: 1 } }),
      response('new', { short_text: 'Ida "Kite"', matrix: { 0: 1 } }, { partial: true }),
    ],
    [
      { id: 'device_type', label: 'Device', visible: true },
      { id: 'response_type', label: 'Type', visible: true },
      { id: 'response_time', label: 'Response time', visible: false },
      { id: 'short_text', label: 'Your name', visible: true, type: 'question' },
      { id: 'matrix', label: 'How was it?', visible: true, type: 'question' },
    ],
    (version) => (version === 'old' ? [text, before] : [text, after]),
  )
  // The leading apostrophe keeps a spreadsheet from running text that begins with = as a formula.
  // Quotes inside a cell are doubled, and a null device is written as Unknown.
  expect(csv.split('\n')).toEqual([
    '"Respondent","Type","Device","Your name","How was it?"',
    `"'=HYPERLINK(""http://x.example"")","Completed","Unknown","'=HYPERLINK(""http://x.example"")","Speed → Bad, Price → Good"`,
    '"Ida ""Kite""","Partial","Unknown","Ida ""Kite""","Price → Good"',
  ])
})

it('counts an option as one, whatever it was called, and keeps those that are gone', () => {
  const old = question('dropdown', { options: ['Red', 'Blue', 'Grey'] })
  // Crimson carries the key Red, which marks it as the old Red under a new name. Green has a key
  // of its own and starts from nothing.
  const current = question('dropdown', {
    options: ['Blue', 'Crimson', 'Green'],
    optionKeys: ['Blue', 'Red', 'x1'],
  })
  const versions = new Map([
    ['2', current],
    ['1', old],
  ])
  const count = (version_id: string, value: string, n: number) => ({
    version_id,
    part: null,
    value,
    count: n,
  })
  const summary = summarize(current, versions, [
    count('1', 'Red', 3),
    count('2', 'Crimson', 2),
    count('1', 'Grey', 1),
    count('2', 'Blue', 4),
  ])
  // 3 + 2 + 1 + 4 people. Crimson gets 3 from its time as Red and 2 since, Green is listed with 0,
  // and Grey, which the current version lacks, follows at the end.
  expect(summary.people).toBe(10)
  expect(summary.options?.map(({ name, count: n }) => [name, n])).toEqual([
    ['Blue', 4],
    ['Crimson', 5],
    ['Green', 0],
    ['Grey', 1],
  ])
})

it('counts two options as one that were made one', () => {
  const old = question('dropdown', { options: ['UK', 'United Kingdom'] })
  // The remaining option has the key of one old option and the name of the other, so both counts
  // of 2 must land on it: 4 answers, a share of 100.
  const current = question('dropdown', { options: ['United Kingdom'], optionKeys: ['UK'] })
  const counts = ['UK', 'United Kingdom'].map((value) => ({
    version_id: '1',
    part: null,
    value,
    count: 2,
  }))
  const { options } = summarize(current, new Map([['1', old]]), counts)
  expect(options).toEqual([{ name: 'United Kingdom', count: 4, share: 100 }])
})

it('takes nobody who gave five of five stars for somebody who advises against us', () => {
  const stars = question('rating')
  const nps = question('nps')
  const versions = new Map([
    ['2', nps],
    ['1', stars],
  ])
  const count = (version_id: string, value: string) => ({ version_id, part: null, value, count: 1 })
  // The 5 was given on a star scale, where it is the best mark, but would count as a detractor on
  // a scale to 10. It is counted among the people and as uncounted, while the average of 9 comes
  // from the other answer alone.
  const summary = summarize(nps, versions, [count('1', '5'), count('2', '9')])
  expect(summary).toMatchObject({ people: 2, uncounted: 1, promoters: 100, average: 9 })
})

it('brings an old version back without closing the form or deleting answers by it', () => {
  const snapshot = { settings: { showProgress: false, closesOn: '2026-01-01', retentionDays: 30 } }
  const form = { theme: {}, settings: { mostResponses: 50 } } as unknown as Form
  // The look of the form comes from the snapshot. The closing day and the retention period are
  // dropped, and the present limit of 50 stays.
  expect(restoredFrom(snapshot, form)).toEqual({
    settings: { showProgress: false, mostResponses: 50 },
  })
})

it('sums scales, lists and rankings by the people who answered', () => {
  const count = (value: string, n: number, part: string | null = null) => ({
    version_id: '1',
    part,
    value,
    count: n,
  })
  const nps = summarize(question('nps'), new Map(), [count('10', 6), count('8', 2), count('3', 2)])
  // Six of ten gave 10 and two gave 3, so the score is 60 - 20 = 40; the two eights count for
  // neither side. The average is (60 + 16 + 6) / 10 = 8.2.
  expect(nps).toMatchObject({ people: 10, promoters: 40, average: 8.2, least: 3, most: 10 })
  const options = ['a', 'b']
  const several = summarize(question('checkbox', { options }), new Map(), [
    count('a', 2, '1'),
    count('b', 1, '1'),
    count('b', 2, '2'),
  ])
  // Three people answered, as the counts for part 1 show. Option a was chosen by 2 of 3 and b by 1
  // + 2 = 3 of 3, so shares can add up to more than 100.
  expect(several.options?.map(({ count: n, share }) => [n, Math.round(share)])).toEqual([
    [2, 67],
    [3, 100],
  ])
  const ranked = summarize(question('ranking', { options }), new Map(), [
    count('a', 1, '1'),
    count('b', 1, '2'),
    count('b', 1, '1'),
    count('a', 1, '2'),
  ])
  // Each option was put first once and second once, which makes a mean place of 1.5.
  expect(ranked.options?.map(({ place }) => place)).toEqual([1.5, 1.5])
})

it('names files by what they hold', () => {
  expect(answerFileName('https://s.example/a/my%20file.pdf?token=x')).toBe('my file.pdf')
  // The lone percent sign is no valid escape, so the name has to come through undecoded instead of
  // throwing.
  expect(answerFileName('https://s.example/a/100%.pdf')).toBe('100%.pdf')
  expect(summaryFileName('', new Date('2025-03-01T12:00:00Z'))).toBe('summary-form-2025-03-01.pdf')
  // No reader opens a longer page.
  expect(pageFor(1000, 50_000)).toEqual({ width: 100, height: 5000 })
})
