/*
 * Checks the scan on eight invented readers and the score on two totals. The time is fixed, so
 * that ages don't depend on the day of the run.
 */
import { expect, it } from 'vitest'
import { scanReaders, scanScore } from './hygiene.ts'

const now = Date.parse('2027-06-30T00:00:00Z')
const reader = (id: string, email: string, values: object = {}) => ({
  id,
  email,
  engagement_score: 50,
  created_at: '2027-06-01T00:00:00Z',
  unsubscribed_at: null,
  bounce_type: null,
  ...values,
})
/**
 * By the fixed time this reader is 181 days old, just past the limit of 180, with a score just
 * under 5.
 */
const old = { created_at: '2026-12-31T00:00:00Z', engagement_score: 4 }

it('finds what speaks against an address', () => {
  const { counts, results } = scanReaders(
    [
      reader('1', 'Ann@x.example'),
      reader('2', 'ann@x.example'),
      reader('3', 'info.berlin@x.example'),
      reader('4', 'informer@x.example'),
      reader('5', 'bo@mailinator.com'),
      reader('6', 'old@x.example', old),
      reader('7', 'gone@x.example', { ...old, unsubscribed_at: '2027-01-01' }),
      reader('8', 'broken@', { bounce_type: 'hard' }),
    ],
    now,
  )
  expect(results.map(({ subscriber_id }) => subscriber_id)).toEqual(['2', '3', '5', '6', '8'])
  // Reader 8 accounts for both invalid issues, once by its pattern and once by its bounce.
  expect(counts).toEqual({ invalid: 2, role_based: 1, risky: 1, inactive: 1, duplicate: 1 })
  expect([scanScore(200, 10), scanScore(0, 0)]).toEqual([95, 100])
})
