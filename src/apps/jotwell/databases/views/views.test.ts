import { afterEach, expect, it } from 'vitest'
import { changeDates, spanOf, timeOf } from '#core/views/rowDates.ts'

const day = (id: string, includeTime = false) => ({
  id,
  name: id,
  type: 'date',
  options: { includeTime },
})
const columns = { start: day('from'), end: day('to') }
const zone = process.env.TZ
afterEach(() => {
  process.env.TZ = zone ?? ''
})

it.each([
  [
    'both days',
    { from: '2027-03-27', to: '2027-03-30' },
    'whole',
    2,
    { from: '2027-03-29', to: '2027-04-01' },
  ],
  ['a row without an end', { from: '2027-03-27' }, 'whole', -1, { from: '2027-03-26' }],
  ['an end that was not there', { from: '2027-03-27' }, 'end', 2, { to: '2027-03-29' }],
  [
    'a start and leaves the last day',
    { from: '2027-03-27' },
    'start',
    -2,
    { from: '2027-03-25', to: '2027-03-27' },
  ],
  [
    'an end as far as the start',
    { from: '2027-03-27', to: '2027-03-28' },
    'end',
    -5,
    { to: '2027-03-27' },
  ],
  ['nothing without a date', { to: '2027-03-28' }, 'whole', 1, {}],
] as const)('moves %s, in every time zone', (_, data, part, days, expected) => {
  for (const place of ['Pacific/Kiritimati', 'Europe/Oslo', 'Pacific/Pago_Pago']) {
    process.env.TZ = place
    expect(changeDates({ id: 'row', data }, columns, part, days)).toEqual(expected)
  }
})

it('keeps the time on the wall through a change of the clocks', () => {
  process.env.TZ = 'Europe/Oslo'
  const start = day('from', true)
  const row = { id: 'row', data: { from: '2027-03-27T08:30:00.000Z' } }
  expect(timeOf(start, row.data.from)).toMatch(/9:30/)
  const moved = changeDates(row, { start }, 'whole', 2)
  expect(moved).toEqual({ from: '2027-03-29T07:30:00.000Z' })
  expect(spanOf({ id: 'row', data: moved }, { start })?.start).toBe('2027-03-29')
})
