/*
 * Walks meetingStatus through new, reworded, moved and cancelled meetings. The present is fixed at
 * noon of one day, so the outcome doesn't depend on when the tests run.
 */
import { expect, it } from 'vitest'
import { meetingStatus } from './meetingStatus.ts'

const now = { today: '2027-03-10', clock: '12:00' }
/**
 * Three hours ahead of that noon, and still to come.
 */
const planned = { date: '2027-03-10', status: 'scheduled', details: { time: '15:00' } }

// A row holds its name, the day and time entered, the meeting as it was before, and the status
// expected. An empty time today counts as over for a new meeting. The cancelled one stays so with
// the same day and time, but moving it from the 10th to the 12th plans it again.
it.each([
  ['a new one of tomorrow', ['2027-03-11', ''], undefined, 'scheduled'],
  ['a new one of yesterday', ['2027-03-09', '15:00'], undefined, 'completed'],
  ['a new one of this afternoon', ['2027-03-10', '15:00'], undefined, 'scheduled'],
  ['a new one of this morning', ['2027-03-10', '09:00'], undefined, 'completed'],
  ['a new one of today', ['2027-03-10', ''], undefined, 'completed'],
  ['one of today with other words', ['2027-03-10', '15:00'], planned, 'scheduled'],
  [
    'one whose day has passed',
    ['2027-03-09', ''],
    { ...planned, date: '2027-03-09', details: {} },
    'completed',
  ],
  ['one brought forward to this morning', ['2027-03-10', '09:00'], planned, 'completed'],
  ['one put off to tomorrow', ['2027-03-11', '15:00'], planned, 'scheduled'],
  [
    'a cancelled one with other words',
    ['2027-03-10', '15:00'],
    { ...planned, status: 'cancelled' },
    'cancelled',
  ],
  [
    'a cancelled one that is planned again',
    ['2027-03-12', ''],
    { ...planned, status: 'cancelled' },
    'scheduled',
  ],
] as const)('knows what becomes of %s', (_, [date, time], before, status) => {
  expect(meetingStatus({ date, time }, now, before)).toBe(status)
})
