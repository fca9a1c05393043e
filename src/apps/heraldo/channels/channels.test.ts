/*
 * Pins the limits: 95, 85 and 70 earn the better label, and 160 characters still fit one SMS.
 */
import { expect, it } from 'vitest'
import { deliveryQuality, smsSegments } from './deliveryQuality.ts'

it('puts delivery rates and messages on the right side of each line', () => {
  expect([95, 85, 70, 69.9].map((rate) => deliveryQuality(rate).label)).toEqual([
    'Excellent',
    'Good',
    'Fair',
    'Poor',
  ])
  expect([undefined, '', 'a'.repeat(160), 'a'.repeat(161)].map(smsSegments)).toEqual([1, 1, 1, 2])
})
