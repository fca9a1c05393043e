import { z } from 'zod'
import type { NewRow } from '#core/data/client.ts'
import { changesOf } from '#lib/changes.ts'
import { addDays, type Day, dayOf, daysBetween } from '#lib/day.ts'
import { dayIn, momentIn, timeIn } from '#lib/zone.ts'
import type { WorkspaceMeeting } from '../records/meetings.ts'

/** Every half hour of a day. */
export const meetingStartTimes = Array.from(
  { length: 48 },
  (_, i) => `${String(Math.floor(i / 2)).padStart(2, '0')}:${i % 2 === 0 ? '00' : '30'}`,
)

export const recurrenceOptions = [
  { value: 'none' as const, label: 'Does not repeat' },
  { value: 'daily' as const, label: 'Daily' },
  { value: 'weekly' as const, label: 'Weekly' },
  { value: 'monthly' as const, label: 'Monthly' },
]

export const reminderOptions = [
  { value: null, label: 'No reminder' },
  { value: 5, label: '5 minutes before' },
  { value: 10, label: '10 minutes before' },
  { value: 15, label: '15 minutes before' },
  { value: 30, label: '30 minutes before' },
  { value: 60, label: '1 hour before' },
  { value: 1440, label: '1 day before' },
]

const minutesOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return hours * 60 + minutes
}

/** Another beginning, with which the meeting keeps its length for as long as the day has room for it. */
export function withStart(
  { startTime: before, endTime }: Pick<MeetingForm, 'startTime' | 'endTime'>,
  startTime: string,
): Pick<MeetingForm, 'startTime' | 'endTime'> {
  const length = minutesOf(endTime) - minutesOf(before)
  const end = minutesOf(startTime) + length
  if (length <= 0 || end >= 24 * 60) return { startTime, endTime }
  const parts = [Math.floor(end / 60), end % 60]
  return { startTime, endTime: parts.map((part) => String(part).padStart(2, '0')).join(':') }
}

export const meetingFormSchema = z
  .object({
    title: z.string().min(1, 'Title is required'),
    description: z.string().optional(),
    date: z.string('Date is required').min(1, 'Date is required'),
    startTime: z.string().min(1, 'Start time is required'),
    endTime: z.string().min(1, 'End time is required'),
    meetingLink: z.union([z.url({ protocol: /^https?$/ }), z.literal('')]).optional(),
    location: z.string().optional(),
    recurrenceType: z.enum(['none', 'daily', 'weekly', 'monthly']),
    recurrenceEndDate: z.string().optional(),
    reminderMinutes: z.number().nullable(),
  })
  .refine(({ startTime, endTime }) => minutesOf(endTime) > minutesOf(startTime), {
    message: 'End time must be after start time',
    path: ['endTime'],
  })
  .refine(
    ({ recurrenceType, recurrenceEndDate, date }) =>
      recurrenceType === 'none' || !recurrenceEndDate || recurrenceEndDate >= date,
    { message: 'End date must be after start date', path: ['recurrenceEndDate'] },
  )

export type MeetingForm = z.infer<typeof meetingFormSchema>

/** What is wrong with a form, by its fields. */
export function mistakesIn(form: MeetingForm): Record<string, string> {
  const { error } = meetingFormSchema.safeParse(form)
  return Object.fromEntries(
    (error?.issues ?? []).map(({ path, message }) => [String(path[0]), message]).reverse(),
  )
}

const timeOf = (moment: string) => new Date(moment).toTimeString().slice(0, 5)

export function formOf(meeting: Partial<WorkspaceMeeting> = {}): MeetingForm {
  const { starts_at, ends_at } = meeting
  return {
    title: meeting.title ?? '',
    description: meeting.description ?? '',
    date: starts_at ? dayOf(new Date(starts_at)) : '',
    startTime: starts_at ? timeOf(starts_at) : '09:00',
    endTime: ends_at ? timeOf(ends_at) : '09:30',
    meetingLink: meeting.meeting_link ?? '',
    location: meeting.location ?? '',
    recurrenceType: (meeting.recurrence_type ?? 'none') as MeetingForm['recurrenceType'],
    recurrenceEndDate: meeting.recurrence_end_date ?? '',
    reminderMinutes: meeting.reminder_minutes === undefined ? 10 : meeting.reminder_minutes,
  }
}

/** What a form says, as it is stored. A series follows the clocks of whoever plans it. */
export function rowOf(form: MeetingForm): Omit<NewRow<'workspace_meetings'>, 'workspace_id'> {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const at = (time: string) => new Date(momentIn(zone, form.date as Day, time)).toISOString()
  return {
    title: form.title.trim(),
    description: form.description?.trim() || null,
    starts_at: at(form.startTime),
    ends_at: at(form.endTime),
    timezone: zone,
    meeting_link: form.meetingLink || null,
    location: form.location?.trim() || null,
    recurrence_type: form.recurrenceType,
    recurrence_end_date: (form.recurrenceType !== 'none' && form.recurrenceEndDate) || null,
    reminder_minutes: form.reminderMinutes,
  }
}

type Times = Pick<WorkspaceMeeting, 'starts_at' | 'ends_at' | 'timezone' | 'recurrence_type'>

/**
 * What a form changes of a meeting, having shown one time of it. A series goes on from where it began, and by its own
 * clocks, whoever changes it and wherever they sit.
 */
export function changeOf(
  stored: Times,
  shown: Pick<Times, 'starts_at' | 'ends_at'>,
  form: MeetingForm,
): Omit<NewRow<'workspace_meetings'>, 'workspace_id'> {
  const row = rowOf(form)
  if (stored.recurrence_type === 'none' || form.recurrenceType === 'none') return row
  const { timezone } = stored
  const shift = daysBetween(dayIn(timezone, shown.starts_at), dayIn(timezone, row.starts_at))
  const day = addDays(dayIn(timezone, stored.starts_at), shift)
  const start = momentIn(timezone, day, timeIn(timezone, row.starts_at))
  const length = Date.parse(row.ends_at) - Date.parse(row.starts_at)
  return {
    ...row,
    timezone,
    starts_at: new Date(start).toISOString(),
    ends_at: new Date(start + length).toISOString(),
  }
}

/** When it takes place is one answer: half of it with half of a colleague's would be a third one. */
const timing = [
  'starts_at',
  'ends_at',
  'timezone',
  'recurrence_type',
  'recurrence_end_date',
] as const

/** Only what somebody changed in a form that showed a meeting: what a colleague has changed since stays. */
export function changesIn(
  stored: Times,
  shown: Partial<WorkspaceMeeting> & Pick<Times, 'starts_at' | 'ends_at'>,
  form: MeetingForm,
): ReturnType<typeof changesOf<Partial<WorkspaceMeeting>>> {
  const row: Partial<WorkspaceMeeting> = changeOf(stored, shown, form)
  const changed = changesOf(changeOf(stored, shown, formOf(shown)) as typeof row, row)
  if (!changed || !timing.some((name) => name in changed)) return changed
  return { ...changed, ...Object.fromEntries(timing.map((name) => [name, row[name]])) }
}
