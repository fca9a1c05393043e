/*
 * Checks the pure functions behind the screens: reading and writing questions, calendar and
 * history events, scores, log entries, drafts and the choice of the next answer to grade. Nothing
 * is rendered and no database is asked; plain objects go in and results are compared. The cases
 * mostly pin down edges, such as empty cells, missing dates and unchanged fields, where a simpler
 * implementation would go wrong.
 */
import { expect, it } from 'vitest'
import { usualAssessmentSettings } from '#lib/assessments/assessmentSettings.ts'
import { addDays, localToday } from '#lib/day.ts'
import { detailOf, kindOf, kindsWith } from './admin/logKinds.ts'
import { changesTo, problemOf, storedAssessment } from './assessments/AssessmentBuilder.tsx'
import { activityOf } from './candidates/activity.ts'
import { healthScore } from './dashboard/AssessmentHealth.tsx'
import { nextAnswer } from './grading/nextAnswer.ts'
import { deriveCalendarEvents } from './operations/calendarEvents.ts'
import {
  changedDraft,
  movedPlace,
  newOption,
  shownDraft,
  storedDraft,
} from './questions/questionDraft.ts'
import {
  csvTemplate,
  jsonTemplate,
  readPasted,
  readQuestionFile,
  splitCsvLine,
  writeQuestionFile,
} from './questions/questionFiles.ts'
import { everyDay } from './records/figures.ts'
import { newTest, problemWith } from './tests/testDraft.ts'

/**
 * Writes options as short words, with an exclamation mark behind the right ones, so that one
 * comparison covers labels, order and correctness.
 */
const rights = (options: readonly { label: string; is_correct: boolean }[] | undefined) =>
  options?.map(({ label, is_correct }) => (is_correct ? `${label}!` : label))

it('reads the lines of a question file, and never guesses which answer is right', () => {
  const lines = csvTemplate.split('\n')
  // The comma inside the quotes belongs to the cell, so both tags stay in one.
  expect(splitCsvLine(lines[1]!)[5]).toBe('arithmetic,basics')
  expect(splitCsvLine(lines[2]!)).toHaveLength(12)
  // A doubled quote stands for one quote, and a quoted empty cell still counts as a cell.
  expect(splitCsvLine('"say ""hi""","",c')).toEqual(['say "hi"', '', 'c'])

  const { drafts, problems } = readQuestionFile('list.csv', csvTemplate)
  expect(problems).toEqual([])
  expect(drafts.map(({ options }) => rights(options))).toEqual([
    ['2', '3', '4!', '5'],
    ['True', 'False'],
    [],
  ])
  // Both templates describe the same first question, so the two readers have to agree on it.
  expect(readQuestionFile('list.json', jsonTemplate).drafts[0]).toEqual(drafts[0])
  // The place of the right answer counts the columns from 0, the empty one included: a is 0, the
  // gap 1, c 2. If the gap were dropped before counting, d would be marked.
  const gap = `${lines[0]}\nmultiple_choice,Which?,beginner,1,,,a,,c,d,2,`
  expect(rights(readQuestionFile('list.csv', gap).drafts[0]?.options)).toEqual(['a', 'c!', 'd'])
  const odd = `${lines[0]}\nmultiple_choice,Which?,beginner,1,,,a,b,,,B,`
  expect(readQuestionFile('list.csv', odd)).toEqual({
    drafts: [],
    problems: ['Line 2: “B” is no place of an answer'],
  })
})

it('writes questions so that they come back as they were', () => {
  const option = (label: string, is_correct: boolean, solution?: string) => ({
    ...newOption(label, is_correct),
    ...(solution && { solution }),
  })
  // The fields that the drafts from a file carry too, so that toEqual can compare both kinds.
  const of = (type: string, content: object, options: object[]) => ({
    ...{ type, content, options, points: 2, difficulty: 'expert', category: 'x', tags: [] },
    explanation: null,
  })
  // The added questions are the hard ones for a table: six options, several right ones (-2, 4 and
  // 6), labels that a spreadsheet could take for a formula, and options or content with more than
  // a label or a text.
  const drafts = [
    ...readQuestionFile('list.csv', csvTemplate).drafts,
    of(
      'multiple_choice',
      { text: 'Which are even?' },
      ['=A1', '-2', '3', '4', '5', '6'].map((label, i) => option(label, i % 2 === 1)),
    ),
    of('numeric', { text: 'Pi?' }, [option('3.14', true, '0.01')]),
    of('matrix', { columns: ['Fruit', 'Tree'], text: 'Which?' }, [option('Oak', true, '1')]),
  ]
  const stored = drafts as unknown as Parameters<typeof writeQuestionFile>[0]
  for (const format of ['csv', 'json'] as const) {
    expect(readQuestionFile(`list.${format}`, writeQuestionFile(stored, format)).drafts).toEqual(
      drafts,
    )
  }
})

it('reads pasted questions, with and without a first line of names', () => {
  // Pasted cells have their own order, with the points before the difficulty and tags parted by
  // semicolons. The place here counts the answers that are left once the empty cell is gone: x is
  // 0, y 1, z 2.
  const line = 'multiple_choice,"Which, then?",2,expert,logic,a;b,,x,y,,z,2'
  const [question] = readPasted(line)
  expect(question).toMatchObject({
    content: { text: 'Which, then?' },
    points: 2,
    tags: ['a', 'b'],
    explanation: null,
  })
  expect(rights(question?.options)).toEqual(['x', 'y', 'z!'])
  expect(readPasted(`Type,Question\n${line}`)).toHaveLength(1)
  // The word "type" inside a question must not make the line pass for a header, or the question
  // would be lost.
  expect(readPasted('open_ended,What type of person are you?')).toHaveLength(1)
  // A lone type is still a question, with an empty text, one point and no tags.
  expect(readPasted('open_ended')).toMatchObject([{ content: { text: '' }, points: 1, tags: [] }])
  expect(readPasted('[]')).toEqual([])
  // Text that begins like JSON but is broken throws, instead of being read as a table.
  expect(() => readPasted('[oops')).toThrow()
})

it.each([
  ['1', ['Fruit', 'Tree'], ['Tree'], '0'],
  ['0', ['Fruit', 'Tree'], ['Tree'], null],
  ['1', ['Fruit', 'Tree'], ['Fruit', 'Herb', 'Tree'], '2'],
  ['1', ['Fruit', 'Tree'], ['Fruit', 'Trees'], '1'],
])('keeps the right column %s of %j among %j', (place, before, now, moved) => {
  // The right column is followed by its name: Tree moves from 1 to 0 when Fruit goes, and to 2
  // when Herb comes in between. If the column itself is gone the place is null, but a renamed one,
  // Trees, keeps its place.
  expect(movedPlace(place, before, now)).toBe(moved)
})

/**
 * Sent and run out, but never begun.
 */
const invitation = {
  id: 'i',
  candidate_id: 'c',
  assessment_id: 'a',
  status: 'expired',
  sent_at: '2026-03-01T09:00:00Z',
  started_at: null,
  completed_at: null,
  expires_at: '2026-03-08T09:00:00Z',
}

it('puts the life of an invitation on its days', () => {
  // The other two lists are empty, so no name is found and "Unknown" takes its place.
  const events = deriveCalendarEvents([invitation], [], [])
  expect(events.map(({ type, title }) => [type, title])).toEqual([
    ['sent', 'Invitation sent to Unknown'],
    ['deadline', 'Unknown — Deadline'],
    ['expired', 'Unknown expired'],
  ])
  // The deadline and the expiry both hang on expires_at; without it just the sending is left.
  expect(deriveCalendarEvents([{ ...invitation, expires_at: null }], [], [])).toHaveLength(1)
})

it('tells what a candidate did, the oldest first', () => {
  const entry = {
    id: 'i',
    assessmentTitle: 'Developer',
    status: 'completed',
    sentAt: '2026-03-01T09:00:00Z',
    startedAt: '2026-03-02T09:00:00Z',
    completedAt: '2026-03-02T10:00:00Z',
    score: 72,
    passed: true,
    tabSwitches: 1,
  }
  expect(activityOf([entry]).map(({ type }) => type)).toEqual([
    'sent',
    'started',
    'flagged',
    'completed',
    'passed',
  ])
  // One switch takes the singular. The flag comes third because it shares the time of the start
  // and was added after it.
  expect(activityOf([entry])[2]!.description).toBe('1 tab switch detected')
})

it('weighs results and endings into one number', () => {
  // 80 × 6 + 50 × 4 = 680, divided by 10.
  expect(healthScore({ avgScore: 80, completionRate: 50 })).toBe(68)
  expect(healthScore({ avgScore: null, completionRate: 50 })).toBeNull()
})

it('says in the log whom a change of rights was about, and finds it among what is critical', () => {
  const entry = { record_table: 'examora_team_members', event: 'added' }
  expect(kindOf(entry)[0]).toBe('critical')
  // The log is searched by table and event joined with a space, so both directions must sort an
  // entry into the same kind.
  expect(kindsWith('critical')).toContain('examora_team_members added')
  expect(detailOf({ details: { person: 'Rita', role: 'manager' } })).toBe('Rita')
  // The name of the field is turned into words for the reader.
  const changes = { retentionDays: { from: 365, to: 30 } }
  expect(detailOf({ details: { changes } })).toBe('Retention days: 365 → 30')
})

it('charts also the days on which nothing happened', () => {
  const rows = [{ day: localToday(), invited: 3, completed: 1 }]
  // Three days, from two days ago to today, the oldest first; the two without a row are filled
  // with 0. With no rows and no first day there is nothing to fill.
  expect(everyDay(rows, addDays(localToday(), -2)).map(({ invited }) => invited)).toEqual([0, 0, 3])
  expect(everyDay([])).toEqual([])
})

it('keeps a right number through every edit, also where people write it with a comma', () => {
  const pi = {
    type: 'numeric',
    content: { text: 'Pi?' },
    options: [{ ...newOption('3.142', true), solution: '0.001' }],
  }
  // The label takes the decimal mark of the locale for editing and must come back with a point,
  // since the stored form is the same for all.
  for (const locale of ['de-DE', 'en-US']) {
    const shown = shownDraft(pi, locale)
    expect(shown.options?.[0]?.label).toBe(locale === 'de-DE' ? '3,142' : '3.142')
    expect(storedDraft(shown, locale).options).toEqual(pi.options)
  }
})

it('changes of an assessment what somebody changed, and takes no emptied pass mark for 0%', () => {
  const built = {
    title: 'Developer',
    description: '',
    tests: [],
    timing: 'tests' as const,
    timeLimit: '',
    passingScore: '70',
    welcome: '',
    completion: '',
    antiCheat: {},
    color: '#f59e0b',
    companyName: '',
    start: '',
    end: '',
  }
  const renamed = storedAssessment({ ...built, title: 'Senior developer' })
  // Two stored forms are compared, and the unchanged fields stay out of the result.
  expect(changesTo(storedAssessment(built), renamed)).toEqual({ title: 'Senior developer' })
  expect(problemOf(built)).toBeUndefined()
  // Number('') is 0 in JavaScript, so an emptied field has to be caught before it is converted.
  expect(problemOf({ ...built, passingScore: '' })).toContain('pass mark')
  // The same empty time limit is fine above, where the timing is left to the tests.
  expect(problemOf({ ...built, timing: 'overall' })).toContain('time limit')
  const times = { start: '2027-02-10T10:00', end: '2027-02-01T10:00' }
  expect(problemOf({ ...built, ...times })).toContain('close after it opens')
})

it('says which value of a test can’t be stored', () => {
  const test = { ...newTest(usualAssessmentSettings), title: 'Basics' }
  // The message quotes the text of the question, so that its writer finds it among others.
  const dear = { type: 'code', content: { text: 'Sort' }, points: 10_001 }
  expect(problemWith(test, [])).toBeUndefined()
  expect(problemWith({ ...test, duration_minutes: 2.5 }, [])).toContain('duration')
  expect(problemWith({ ...test, passing_score: 150 }, [])).toContain('passing score')
  expect(problemWith(test, [dear])).toContain('“Sort”')
})

it('stores of a question what its writer has changed, and leaves the rest to colleagues', () => {
  const opened = {
    id: 'q1',
    type: 'multiple_choice',
    content: { text: 'What is 2+2?' },
    points: 1,
    options: [newOption('3', true), newOption('4')],
  }
  // The options are copied into a new array with the same content, so a comparison by identity
  // would wrongly report them as changed.
  const changed = { ...opened, points: 2, options: [...opened.options] }
  // Besides the id and the changed field comes the text, under "called", which names the question.
  // Without a change, the id is all that is left.
  expect(changedDraft(changed, [opened])).toEqual({ id: 'q1', points: 2, called: 'What is 2+2?' })
  expect(changedDraft({ ...opened }, [opened])).toEqual({ id: 'q1' })
  // Without an id there is nothing to compare with, so a new question goes through whole.
  const { id: _, ...fresh } = opened
  expect(changedDraft(fresh, [opened])).toEqual(fresh)
})

it('stays with the answer that somebody is grading, unless a colleague has taken it', () => {
  const row = (id: string, state = 'pending') => ({ id, state })
  const rows = [row('new'), row('begun'), row('last')]
  // A chosen row goes before the begun one, and the begun one before the first in the list. Once
  // the begun one is no longer pending, the next pending row follows.
  expect(nextAnswer(rows, undefined, 'begun')?.id).toBe('begun')
  expect(nextAnswer(rows, 'last', 'begun')?.id).toBe('last')
  expect(nextAnswer([row('begun', 'in_review'), row('last')], undefined, 'begun')?.id).toBe('last')
  expect(nextAnswer([], 'last', 'begun')).toBeUndefined()
})
