/*
 * Checks the wording and the thresholds of `webhookHealthNotes`, changing only the figures that
 * matter to each case.
 */
import { expect, it } from 'vitest'
import { webhookHealthNotes } from './webhookHealth.ts'

/**
 * With a total of 0 the rate counts as 100%, so these figures alone yield one note, the success
 * line.
 */
const stats = { total: 0, success: 0, failed: 0, pending: 0, avgResponseMs: 0 }
const failed = (request_url: string) => ({ status: 'failed', request_url })

it('says what stands out in the deliveries, each line from its own threshold on', () => {
  const notes = (values: Partial<typeof stats>, urls: string[] = []) =>
    webhookHealthNotes(urls.map(failed), { ...stats, ...values }).map(({ text }) => text)
  expect(notes({})).toEqual(['Excellent delivery rate: 100.0% of webhooks delivered successfully.'])
  expect(notes({ total: 10, success: 9, avgResponseMs: 5001 })).toEqual([
    'Webhook success rate is 90.0%. Some deliveries are failing — check endpoint health.',
    'Average response time is 5001ms — endpoints are slow. Consider async processing.',
  ])
  // Three failures of one address are the fewest that earn a note.
  const three = ['https://a.example/x', 'https://a.example/x', 'https://a.example/x']
  expect(notes({}, three)[1]).toBe(
    'a.example has 3 failures — consider disabling or debugging this endpoint.',
  )
  // Two failures stay below that threshold, which leaves just the rate line.
  expect(notes({}, three.slice(1))).toHaveLength(1)
})
