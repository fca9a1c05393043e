/*
 * Checks emailHealth with three inputs: no sends and no readers, readers without sends, and a
 * month of sends.
 */
import { expect, it } from 'vitest'
import { noSends } from '#lib/marketing/rates.ts'
import { emailHealth } from './emailHealth.ts'

it('judges what happened, and keeps silent where nothing did', () => {
  expect(emailHealth({ counts: noSends, active: 0, invalid: 3 })).toBeUndefined()
  const fresh = emailHealth({ counts: noSends, active: 10, invalid: 0 })
  // Opens and clicks score 0, which costs their weights of 25 and 15 and brings two pieces of
  // advice.
  expect(fresh).toMatchObject({ overall: 60, recommendations: { length: 2 } })
  const counts = {
    sent: 1000,
    delivered: 960,
    opened: 240,
    clicked: 48,
    bounced: 30,
    unsubscribed: 0,
    complained: 1,
  }
  const health = emailHealth({ counts, active: 1000, invalid: 50 })
  expect(health?.factors.map(({ score }) => score)).toEqual([100, 100, 100, 40, 80, 50])
  // 30 + 25 + 15 + 6 + 8 + 2.5 is 86.5, rounded up.
  expect(health?.overall).toBe(87)
})
