import { expect, it } from 'vitest'
import { budgetLevel, percentUsed } from './budgetUse.ts'
import { readHours } from './hours.ts'
import { validateTimeEntry } from './timeEntries.ts'
import { validateProject, validateProjectMember } from './validateProject.ts'
import { weekOf, weekRows } from './week.ts'

it.each([
  [{ name: 'a'.repeat(200), start_date: '2027-01-04', end_date: '2027-01-04' }, []],
  [{ name: ` ${'a'.repeat(201)}` }, ['Project name must be 200 characters or fewer']],
  [
    { name: ' ', budget: -1, start_date: '2027-02-30', end_date: '2027-01-01' },
    [
      'Project name is required',
      'Budget must be a non-negative number',
      'Start date must be YYYY-MM-DD',
    ],
  ],
  [
    { name: 'A', start_date: '2027-01-04', end_date: '2027-01-03', budget_alert_threshold: 101 },
    [
      'End date must be on or after start date',
      'Budget alert threshold must be between 0 and 100 (percent)',
    ],
  ],
])('says what is wrong with a project: %j', (project, messages) => {
  expect(validateProject(project).map(({ message }) => message)).toEqual(messages)
})

it('checks members and hours in the order of their fields', () => {
  const member = { project_id: 'p', user_id: 'u', hourly_rate: -1, role: 'a'.repeat(81) }
  expect(validateProjectMember(member).map(({ message }) => message)).toEqual([
    'Hourly rate must be non-negative',
    'Role must be 80 characters or fewer',
  ])
  const entry = { project_id: 'p', user_id: 'u', date: '2027-01-04' }
  const wrong = (hours: number) => validateTimeEntry({ ...entry, hours })[0]?.message
  expect([24, 24.01, 0, Number.NaN].map(wrong)).toEqual([
    undefined,
    'Hours per entry cannot exceed 24',
    'Hours must be greater than zero',
    'Hours must be greater than zero',
  ])
})

it.each([
  [850, 80, 'warn'],
  [850, 0, 'warn'], // No threshold means 80.
  [850, 90, 'ok'],
  [1000, 80, 'over'],
])(
  'finds a cost of %d against a budget of 1000 with a threshold of %d to be "%s"',
  (cost, budget_alert_threshold, level) => {
    const project = { budget: 1000, budget_alert_threshold }
    expect(budgetLevel(percentUsed(cost, project), project)).toBe(level)
    expect(percentUsed(cost, { budget: 0 })).toBe(0)
  },
)

it.each([
  ['1.5', 1.5],
  ['1,25', 1.25],
  ['.5', 0.5],
  ['1:20', 1.33],
  ['1h 30m', 1.5],
  ['45m', 0.75],
  ['2h', 2],
  ['1:60', undefined],
  ['two', undefined],
  ['', undefined],
])('reads "%s" as %s hours', (text, hours) => {
  expect(readHours(text)).toBe(hours)
})

it('puts the hours of a week in lines, those without any included', () => {
  const days = weekOf('2027-01-01', 1)
  expect([days[0], days[6]]).toEqual(['2026-12-28', '2027-01-03'])
  expect(weekOf('2027-01-03', 0)[0]).toBe('2027-01-03')
  const line = { project_id: 'a', task_id: null }
  const entry = (date: string, hours: number) => ({ ...line, date, hours })
  const rows = weekRows(
    days,
    [entry('2026-12-28', 0.1), entry('2026-12-28', 0.2), entry('2027-01-01', 1)],
    [line, { project_id: 'b', task_id: null }],
  )
  expect(rows.map(({ total }) => total)).toEqual([1.3, 0])
  expect(rows[0]!.cells.map((cell) => cell.length)).toEqual([2, 0, 0, 0, 1, 0, 0])
})
