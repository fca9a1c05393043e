/*
 * Checks how an edited form becomes a stored meeting: a series keeps its origin and zone,
 * untouched fields keep a colleague's changes, and the end follows the start.
 */
import { expect, it } from 'vitest'
import { changeOf, changesIn, formOf, withStart } from './meetingForm.ts'

it('leaves a series where it began, and by its own clocks, whoever changes it', () => {
  const stored = {
    starts_at: '2027-01-04T14:00:00+00:00',
    ends_at: '2027-01-04T14:30:00+00:00',
    timezone: 'Europe/Vienna',
    recurrence_type: 'weekly',
  }
  // Three in the afternoon in Vienna, after the clocks have changed there.
  const shown = { starts_at: '2027-04-05T13:00:00.000Z', ends_at: '2027-04-05T13:30:00.000Z' }
  // The series with the times of one occurrence laid over it, as the dialog shows it. The title is
  // the only edit.
  const form = { ...formOf({ ...stored, ...shown }), title: 'Renamed' }
  // 14:00 UTC in January and 13:00 UTC in April are both 15:00 in Vienna, so the stored start
  // comes back unchanged.
  const times = { timezone: 'Europe/Vienna', starts_at: '2027-01-04T14:00:00.000Z' }
  expect(changeOf(stored, shown, form)).toMatchObject({ ...times, title: 'Renamed' })
  // A day later, for all of them.
  expect(changeOf(stored, shown, { ...form, date: '2027-04-06' })).toMatchObject({
    ...times,
    starts_at: '2027-01-05T14:00:00.000Z',
    ends_at: '2027-01-05T14:30:00.000Z',
  })
  // This one alone is left.
  expect(changeOf(stored, shown, { ...form, recurrenceType: 'none' }).starts_at).toBe(
    shown.starts_at,
  )
})

it('leaves what a colleague has changed since the meeting was opened', () => {
  const opened = {
    title: 'Board',
    starts_at: '2027-01-04T14:00:00+00:00',
    ends_at: '2027-01-04T14:30:00+00:00',
    timezone: 'Europe/Vienna',
    recurrence_type: 'none',
    location: 'Room 1',
  }
  const moved = {
    ...opened,
    starts_at: '2027-01-05T14:00:00+00:00',
    ends_at: '2027-01-05T15:00:00+00:00',
  }
  const form = formOf(opened)
  // The form still holds the old time, yet only the room is returned, so the colleague's move
  // survives.
  expect(changesIn(moved, opened, { ...form, location: 'Room 2' })).toEqual({ location: 'Room 2' })
  // Both have moved it: the last answer holds, and holds as a whole.
  expect(changesIn(moved, opened, { ...form, date: '2027-01-07' })).toMatchObject({
    starts_at: '2027-01-07T14:00:00.000Z',
    ends_at: '2027-01-07T14:30:00.000Z',
  })
  // Undefined, not an empty object, is the sign that nothing needs storing.
  expect(changesIn(moved, opened, form)).toBeUndefined()
})

it('keeps the length of a meeting that begins at another time', () => {
  const form = { startTime: '09:00', endTime: '09:45' }
  // 45 minutes after 14:30.
  expect(withStart(form, '14:30').endTime).toBe('15:15')
  // 23:30 and 45 minutes would pass midnight, so the end stays as it was.
  expect(withStart(form, '23:30').endTime).toBe('09:45')
})
