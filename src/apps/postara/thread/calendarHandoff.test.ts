/*
 * Pins down which phrase of a mail is taken for a meeting day and which date it gives, and then
 * how a thread becomes a calendar event. The clock is passed in as `now`, so relative words such
 * as “tomorrow” give the same result on whatever day the tests run.
 */
import { expect, it } from 'vitest'
import { dayOf } from '#lib/day.ts'
import { buildCalendarEvent, detectMeetingDate } from './calendarHandoff.ts'

/** A Wednesday. */
const now = new Date(2027, 2, 10, 12)

it.each([
  ['Friday, or 2027-04-05', '2027-04-05', '2027-04-05'],
  ['On 2027-13-05, so Apr 2nd, 2028', '2028-04-02', 'apr 2nd, 2028'],
  ['Mar 3 works', '2028-03-03', 'mar 3'],
  ['Sept 9', '2027-09-09', 'sept 9'],
  ['May I come tomorrow?', '2027-03-11', 'tomorrow'],
  ['We sat there', '2027-03-13', 'sat'],
  ['next Friday then', '2027-03-19', 'next friday'],
  ['next Monday', '2027-03-15', 'next monday'],
  ['on Wednesday', '2027-03-17', 'wednesday'],
])('finds the day in “%s”', (text, day, source) => {
  const found = detectMeetingDate(text, now)
  // A miss gives undefined twice, so it fails as a plain mismatch.
  expect([found && dayOf(found.date), found?.source]).toEqual([day, source])
})

it('finds nothing where no day is named, and names each address once', () => {
  expect(detectMeetingDate('May we talk?', now)).toBeUndefined()
  const thread = { id: 't', subject: 'Lunch', participant_emails: ['a@x.example', 'a@x.example'] }
  const event = buildCalendarEvent({
    title: ' Lunch ',
    date: '2027-03-11',
    time: '12:00',
    durationMinutes: 30,
    thread,
  })
  expect(event).toMatchObject({
    title: 'Lunch',
    attendees: ['a@x.example'],
    source: { account_id: null },
  })
})
