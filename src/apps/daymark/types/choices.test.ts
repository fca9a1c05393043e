/*
 * Checks the number limits of the event type form, and that the two group fields count only for
 * group bookings.
 */
import { expect, it } from 'vitest'
import { mistakesIn, newEventType, valuesOf } from './choices.ts'

it('asks for numbers that are missing or too large, and leaves those alone that nobody sees', () => {
  // Both group numbers are wrong from the start, yet mustn't be reported until `is_group_booking`
  // is on.
  const form = { ...newEventType, title: 'Intro', max_attendees: null, spots_per_slot: 0 }
  expect(mistakesIn({ ...form, duration_minutes: 4, max_days_ahead: 731 })).toEqual({
    duration_minutes: 'From 5 to 1440.',
    max_days_ahead: 'From 0 to 730.',
  })
  // Without a stored type, the defaults replace them.
  expect(valuesOf(form, undefined)).toMatchObject({ max_attendees: 1, spots_per_slot: 1 })
  expect(Object.keys(mistakesIn({ ...form, is_group_booking: true }))).toEqual([
    'spots_per_slot',
    'max_attendees',
  ])
})
