/*
 * Sums up one job of each status and one that is running, against a fixed time so that the
 * velocity can be foretold.
 */
import { expect, it } from 'vitest'
import { summarizeSendJobs } from './sendJobs.ts'

it('sums up the sendings of a workspace', () => {
  const now = Date.parse('2027-01-01T12:00:00Z')
  // Without anything sent the recipients are 0 too, so the running job alone sets the rate: 500 of
  // 800 is 62.5%.
  const job = (status: string, sent = 0, started_at: string | null = null) => ({
    status,
    sent,
    started_at,
    failed: 0,
    total_recipients: sent && 800,
  })
  const statuses = [
    'queued',
    'preparing',
    'completed',
    'failed',
    'cancelled',
    'paused',
    'unheard of',
  ]
  const jobs = [
    ...statuses.map((status) => job(status)),
    job('sending', 500, '2027-01-01T11:58:00Z'),
  ]
  expect(summarizeSendJobs(jobs, now)).toMatchObject({
    total: 8,
    queued: 2,
    sending: 1,
    completed: 1,
    failed: 2,
    paused: 1,
    avgDeliveryRate: 62.5,
    velocityPerMinute: 250,
  })
})
