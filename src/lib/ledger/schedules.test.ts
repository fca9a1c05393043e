import { expect, it } from 'vitest'
import { validateDimensionInput } from './dimensions.ts'
import { parseRateTable, validateFxRateInputs } from './fxRates.ts'
import { advanceScheduleDate, comingRuns } from './schedules.ts'

it.each([
  ['2024-01-15', 'monthly', 2, '2024-03-15'],
  ['2024-11-30', 'quarterly', 1, '2025-03-02'],
  ['2025-01-31', 'monthly', 1, '2025-03-03'],
  ['2024-01-31', 'monthly', 1, '2024-03-02'],
  ['2024-02-29', 'yearly', 1, '2025-03-01'],
  ['2024-12-31', 'weekly', 2, '2025-01-14'],
  ['2024-02-28', 'daily', 1, '2024-02-29'],
  ['2024-02-28', 'hourly', 1, '2024-02-28'],
])('moves %s %s by %i to %s', (date, frequency, count, moved) => {
  expect(advanceScheduleDate(date, frequency, count)).toBe(moved)
})

it.each([
  ['2023-12-31', 'monthly', {}, '2023-12-31 2024-01-31 2024-02-29 2024-03-31 2024-04-30'],
  ['2024-02-29', 'yearly', {}, '2024-02-29 2025-02-28 2026-02-28 2027-02-28 2028-02-29'],
  // Edited in February, after a start on the 31st.
  [
    '2025-02-28',
    'quarterly',
    { anchor_day: 31 },
    '2025-02-28 2025-05-31 2025-08-31 2025-11-30 2026-02-28',
  ],
  ['2024-06-30', 'monthly', { end_date: '2024-06-30' }, '2024-06-30'],
  ['2024-06-30', 'weekly', { end_after_count: 3, generated_count: 1 }, '2024-06-30 2024-07-07'],
])('books from %s %s %o on %s', (next_run_date, frequency, more, days) => {
  const schedule = {
    next_run_date,
    frequency,
    interval_count: 1,
    anchor_day: Number(next_run_date.slice(8)),
    end_date: null,
    end_after_count: null,
    generated_count: 0,
    ...more,
  }
  expect(comingRuns(schedule, 5).join(' ')).toBe(days)
})

it.each([
  [{ code: '', name: ' ' }, 'missing_code missing_name'],
  [{ code: 'A'.repeat(21), name: 'a'.repeat(81) }, 'invalid_code name_too_long'],
  [{ code: 'é', name: 'East' }, 'invalid_code'],
  [{ code: ' north ', name: 'East' }, 'duplicate_code'],
  [{ id: '1', code: 'north', name: ` ${'a'.repeat(80)} ` }, ''],
])('checks the dimension %o', (value, found) => {
  const issues = validateDimensionInput(value, [{ id: '1', code: 'NORTH', name: 'North' }])
  expect(issues.map(({ code }) => code).join(' ')).toBe(found)
})

it.each([
  [{ usd: '1.5', USD: 2 }, { USD: 2 }, ''],
  [{ EU: 1 }, { EU: 1 }, '"EU" is not a valid 3-letter ISO currency code.'],
  [{ EUR: 0, GBP: 'none', ' ': 1 }, {}, 'Add at least one FX rate.'],
  ['EUR', {}, 'Add at least one FX rate.'],
])('reads the rates %o', (typed, clean, fault) => {
  expect(parseRateTable(typed)).toEqual(clean)
  const pairs = Object.entries(parseRateTable(typed)).map(([currency, rate]) => ({
    currency,
    rate,
  }))
  expect(validateFxRateInputs(pairs)[0]?.message ?? '').toBe(fault)
})
