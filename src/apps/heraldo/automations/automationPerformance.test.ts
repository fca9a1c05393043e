/*
 * Checks automationPerformance on small made-up rows: which source a figure comes from, how ties
 * are ranked, and how averages and shares are rounded.
 */
import { expect, it } from 'vitest'
import { automationPerformance } from './automationPerformance.ts'

const row = (id: string, stats: object | null, status = 'active') => ({
  id,
  name: id,
  status,
  trigger_type: 'form_submit',
  created_at: '2027-01-01',
  stats: stats as never,
})
/**
 * By default 1 of 3 readers completed, which makes the 33.3 per cent expected below.
 */
const outcome = (automation_id: string, values: object = {}) => ({
  automation_id,
  entries: 3,
  active_now: 1,
  completed: 1,
  failed: 1,
  hours_to_complete: null,
  ...values,
})

it('goes by the stored totals, and by the readers themselves where there are none', () => {
  // A stored total of 0 is still a number, so it wins over the 3 counted entries. 'zero' is then
  // left out of the ranking, and with one automation ranked there is no worst.
  const { automations, topPerformer, worstPerformer } = automationPerformance(
    [row('zero', { total_entries: 0 }), row('counted', null)],
    [outcome('zero'), outcome('counted')],
  )
  expect(automations.map(({ totalEntries, conversionRate }) => [totalEntries, conversionRate]))
    // One who came to the end of none that came in.
    .toEqual([
      [0, 0],
      [3, 33.3],
    ])
  expect([topPerformer?.id, worstPerformer]).toEqual(['counted', null])
})

it('names the newer of two that do equally well', () => {
  const stats = (rate: number) => ({ total_entries: 10, completed: 5, conversion_rate: rate })
  const { topPerformer, worstPerformer, avgConversionRate, statusBreakdown } =
    automationPerformance(
      [row('new', stats(50)), row('old', stats(50)), row('weak', stats(5), 'paused')],
      [],
    )
  // The average is (50 + 50 + 5) / 3 = 35, and the paused automation counts in it too.
  expect([topPerformer?.id, worstPerformer?.id, avgConversionRate]).toEqual(['new', 'weak', 35])
  expect(statusBreakdown).toEqual([
    { status: 'active', count: 2, pct: 66.7 },
    { status: 'paused', count: 1, pct: 33.3 },
  ])
})
