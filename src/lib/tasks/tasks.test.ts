/*
 * Checks the helpers for ordering, pasting, repeating, charting, filtering and scheduling tasks,
 * with one test for each area. Inputs are plain objects and fixed day strings, so the expected
 * values can be worked out by hand. Small local functions shorten the calls, and the expectations
 * after them read as tables of cases.
 */
import { expect, it } from 'vitest'
import {
  formatClockTime,
  formatElapsed,
  readMinutes,
  scheduleHeight,
  scheduleTop,
} from './clock.ts'
import { layoutDependencyGraph } from './dependencyGraph.ts'
import { type FilterCondition, matchesFilter } from './filters.ts'
import { placeOnDrop } from './places.ts'
import { describeRecurrence, nextDueDate, nextOccurrence } from './recurrence.ts'
import { splitCsvRows } from './splitCsvRows.ts'
import { burndown, sprintFigures, timeLeft } from './sprint.ts'
import { draggedDates } from './timeline.ts'
import { readTypedTasks } from './typedTasks.ts'

it('puts a dropped task after its target from above, and before it from elsewhere', () => {
  const tasks = [
    ...[1000, 2000, 3000].map((position) => ({ id: `a${position}`, section_id: 'a', position })),
    { id: 'b', section_id: 'b', position: 2000 },
  ]
  // Expects the space between neighbours to be halved: after 2000 and before 3000 is 2500, before
  // 1000 is 500. Behind the last task 1000 is added, which gives 4000. A task dropped on itself
  // has no new place.
  const drop = (id: string, target: string) => placeOnDrop(tasks, id, target)?.position
  expect(drop('a1000', 'a2000')).toBe(2500)
  expect(drop('a1000', 'a3000')).toBe(4000)
  expect(drop('b', 'a1000')).toBe(500)
  expect(drop('b', 'a2000')).toBe(1500)
  expect(drop('b', 'b')).toBeUndefined()
  expect(placeOnDrop(tasks, 'b', 'a2000')).toMatchObject({ above: 'a1000', below: 'a2000' })
})

it('splits pasted lines at commas outside quotes', () => {
  expect(splitCsvRows('a,"b, ""c""",d\n\ne')).toEqual([['a', 'b, "c"', 'd'], ['e']])
  // A lone carriage return doesn't end a line, a line of nothing but empty fields is dropped, and
  // an empty field behind a filled one stays.
  expect(splitCsvRows(' x ,\r\n,,\ny\rz')).toEqual([['x', ''], ['y\rz']])
  // "today" is not written in figures, so it stays in the title, and so does "eggs", which is no
  // priority.
  expect(readTypedTasks('- Call Ann, today, high, 2027-03-04\nBuy milk, eggs')).toEqual([
    { title: 'Call Ann, today', priority: 'high', due_date: '2027-03-04' },
    { title: 'Buy milk, eggs' },
  ])
  // The order asked for decides 3/4, while 31.01 still reads as the last day of January.
  expect(readTypedTasks('Rent, 31.01.2027\nSwap, 3/4/2027', 'month-first')).toEqual([
    { title: 'Rent', due_date: '2027-01-31' },
    { title: 'Swap', due_date: '2027-03-04' },
  ])
  // Three quotes are an odd number, so the text is split at plain line ends and commas. The quoted
  // title comes apart at its comma and is joined again with its quotes.
  expect(readTypedTasks('- [ ] Buy 3" screws\n"Roof, north", low')).toEqual([
    { title: 'Buy 3" screws' },
    { title: '"Roof, north"', priority: 'low' },
  ])
  // 300 words of five characters, less the last space, make 1499. The title keeps 999 of them and
  // an ellipsis, and the description keeps them all.
  const long = 'word '.repeat(300).trim()
  const [task] = readTypedTasks(`${long}\nnext`)
  expect([task?.title.length, task?.description]).toEqual([1000, long])
})

it('says how a task repeats, and for which day the next one is made', () => {
  const words = (rule: object) => describeRecurrence({ frequency: 'monthly', ...rule })
  expect(words({ day_of_month: 22 })).toBe('Monthly on the 22nd')
  expect(words({ day_of_month: 13 })).toBe('Monthly on the 13th')
  expect(words({ frequency: 'custom', interval: 5 })).toBe('Every 5 days')
  expect(words({ frequency: 'weekly', days_of_week: [1, 3] })).toBe('Weekly on Mon, Wed')
  expect(words({ frequency: 'hourly' })).toBe('Recurring')

  const task = (due_date: string, rule: object) => ({
    due_date,
    recurrence_rule: { frequency: 'weekly', ...rule },
  })
  // nextOccurrence goes one week on here in spite of the interval, while nextDueDate below counts
  // it: three weeks after January 4 is January 25.
  expect(nextOccurrence(task('2027-01-04', { interval: 3 }))).toBe('2027-01-11')
  const next = (due: string, rule: object, today: string) => nextDueDate(task(due, rule), today)
  expect(next('2027-01-04', { interval: 3 }, '2027-01-05')).toBe('2027-01-25')
  // The 31st must survive February, which has no such day.
  expect(next('2027-01-31', { frequency: 'monthly' }, '2027-03-01')).toBe('2027-03-31')
  // Day 0 is Sunday and closes a week that begins on Monday. From Monday the 4th the next day is
  // Sunday the 10th in the same week; from there the interval of 2 skips the week of the 11th and
  // leads to the 18th.
  expect(next('2027-01-04', { days_of_week: [1, 0], interval: 2 }, '2027-01-05')).toBe('2027-01-10')
  expect(next('2027-01-10', { days_of_week: [1, 0], interval: 2 }, '2027-01-10')).toBe('2027-01-18')
  // A week on would be January 11, one day behind the rule's end.
  expect(next('2027-01-04', { end_date: '2027-01-10' }, '2027-01-05')).toBeUndefined()
  expect(next('2027-01-04', { paused: true }, '2027-01-05')).toBeUndefined()
})

it('draws the burndown that one would draw by hand', () => {
  const done = (day: string) => ({
    status: 'done',
    is_completed: true,
    completed_at: `${day}:00Z`,
  })
  const open = { status: 'in_progress', is_completed: false, completed_at: null }
  const tasks = [
    done('2027-01-04T14:59'),
    done('2027-01-05T15:00'),
    open,
    { ...open, status: 'blocked' },
  ]
  const sprint = { start_date: '2027-01-04', end_date: '2027-01-08' }
  // Tokyo is nine hours ahead of UTC. 14:59Z on the 4th is 23:59 there and counts for that day,
  // but 15:00Z on the 5th is already midnight of the 6th, so the second task first shows on the
  // 6th. The ideal falls by 4 / 4 = 1 a day.
  expect(burndown(sprint, tasks, '2027-01-06', 'Asia/Tokyo')).toEqual([
    { day: '2027-01-04', ideal: 4, actual: 3 },
    { day: '2027-01-05', ideal: 3, actual: 3 },
    { day: '2027-01-06', ideal: 2, actual: 2 },
    { day: '2027-01-07', ideal: 1 },
    { day: '2027-01-08', ideal: 0 },
  ])
  // With a single day the ideal line would divide by zero, so the key has to be absent.
  const short = { start_date: '2027-01-04', end_date: '2027-01-04' }
  expect(burndown(short, tasks, '2027-01-06', 'Asia/Tokyo')).toEqual([
    { day: '2027-01-04', actual: 3 },
  ])
  expect(sprintFigures(tasks)).toEqual({
    completed: 2,
    total: 4,
    percent: 50,
    inProgress: 1,
    blocked: 1,
  })
  expect(timeLeft(sprint, '2027-01-03')).toEqual({ text: '5d remaining', isUrgent: false })
  // Days past the end are raised to 0, which gives the same text as the last day.
  expect(timeLeft(sprint, '2027-02-01')?.text).toBe('Ends today')
})

it('lays out what blocks what from left to right', () => {
  const layout = (ids: string, edges: string[]) =>
    layoutDependencyGraph(
      [...ids].map((id) => ({ id })),
      // "BA": B waits for A.
      edges.map(([task_id = '', depends_on_task_id = '']) => ({ task_id, depends_on_task_id })),
    ).map(({ id, x, y }) => `${id} ${x} ${y}`)
  // Tasks without any dependency share one column, 104 apart.
  expect(layout('AB', [])).toEqual(['A 380 40', 'B 380 144'])
  // Each step of a chain stands 300 further right, and the unconnected D gets a column behind the
  // chain.
  expect(layout('ABCD', ['CB', 'BA'])).toEqual(['A 40 40', 'B 340 40', 'C 640 40', 'D 980 40'])
  // C waits for both A and B, and its column follows from the longer way through B.
  expect(layout('ABC', ['CA', 'CB', 'BA'])).toEqual(['A 40 40', 'B 340 40', 'C 640 40'])
  expect(layout('AB', ['AB', 'BA'])).toEqual(['B 340 40', 'A 640 40'])
  expect(layout('ABCD', ['BA', 'CD', 'DC'])).toEqual(['A 40 40', 'B 340 40'])
})

it('tests conditions as people mean them', () => {
  const task = {
    title: 'Paint the ROOF',
    due_date: '2027-01-04',
    estimated_hours: 0,
    labels: [{ name: 'Red' }],
  }
  // Each row holds field, operator, value and whether the condition holds. Text is compared
  // without regard to case, an estimate of 0 is not empty, a missing date is before nothing, and a
  // missing is_completed counts as false.
  const cases: [string, string, string, boolean][] = [
    ['title', 'contains', 'roof', true],
    ['title', 'is_not', 'paint the roof', false],
    ['due_date', 'before', '2027-01-04', false],
    ['due_date', 'after', '2027-01-03', true],
    ['start_date', 'before', '2027-01-04', false],
    ['estimated_hours', 'is_empty', '', false],
    ['estimated_hours', 'eq', '0', true],
    ['estimated_hours', 'gt', 'x', false],
    ['is_completed', 'is', 'false', true],
    ['labels', 'is', 'red', true],
    ['labels', 'contains', 'blue', true],
  ]
  for (const [field, operator, value, holds] of cases) {
    const condition: FilterCondition = { field, operator, value }
    // The condition stands on both sides so that a failure shows which row it was.
    expect([condition, matchesFilter(task, condition)]).toEqual([condition, holds])
  }
})

it('moves bars by days, and never turns one around', () => {
  const task = { start_date: '2027-01-04', due_date: '2027-01-06' }
  const today = '2027-01-01'
  expect(draggedDates(task, 'whole', 4, today)).toEqual({
    start_date: '2027-01-08',
    due_date: '2027-01-10',
  })
  // Two days less would put the end on the start, January 4, and a bar dragged at its end must end
  // later than it starts.
  expect(draggedDates(task, 'end', -2, today)).toBeUndefined()
  // Without dates the bar runs from today, January 1, to January 4, and the drag writes both days
  // moved by one.
  expect(draggedDates({ start_date: null, due_date: null }, 'whole', 1, today)).toEqual({
    start_date: '2027-01-02',
    due_date: '2027-01-05',
  })
})

it('writes times and places them on the day', () => {
  expect(['13:05', '12:00', '00:30', '9'].map(formatClockTime)).toEqual([
    '1:05 PM',
    '12:00 PM',
    '12:30 AM',
    '9:00 AM',
  ])
  // A top may be negative, and ten minutes still get a height of 28.
  expect([scheduleTop('08:30'), scheduleHeight('10:00', '10:10')]).toEqual([-32, 28])
  expect([3725, 65, 0].map(formatElapsed)).toEqual(['1:02:05', '01:05', '00:00'])
})

// A bare number means minutes, a comma may mark the decimals, and 75 minutes behind a colon are
// refused. In the name, %j prints the text as JSON, so that the empty one shows as "".
it.each([
  ['90', 90],
  ['1:30', 90],
  ['1h 30m', 90],
  ['1,5 h', 90],
  ['45 min', 45],
  ['1:75', undefined],
  ['soon', undefined],
  ['', undefined],
])('reads %j as a length of time', (text, minutes) => expect(readMinutes(text)).toBe(minutes))
