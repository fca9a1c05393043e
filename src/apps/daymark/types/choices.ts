/*
 * Holds the choices, defaults and rules of the event type editor, apart from any component. A form
 * starts from `formOf`, is checked by `mistakesIn` while numbers may still be missing, and only
 * then goes through `valuesOf`, which relies on that check. `changeOf` turns the result into what
 * an update writes. The list of edited fields drives the form's type and what is copied out of a
 * stored row.
 */
import type { RowChange } from '#core/data/client.ts'
import { placeNames } from '#lib/booking/places.ts'
import type { MeetingType } from '../records/eventTypes.ts'

export const eventColors = [
  '#6366f1',
  '#0ea5e9',
  '#10b981',
  '#84cc16',
  '#f59e0b',
  '#ef4444',
  '#ec4899',
  '#8b5cf6',
]

/**
 * A place without a name is shown by its key.
 */
export const locationTypes = Object.entries(placeNames).map(([value, label = value]) => ({
  value,
  label,
}))

/** Whose account makes the links of a video service. */
export const linkProviders: Partial<Record<string, string>> = {
  zoom: 'zoom',
  teams: 'microsoft',
  google_meet: 'google',
}

/**
 * What the field for the place says. `isOff` is true for the services in `linkProviders`, whose
 * links are generated.
 */
export function locationField(type: string) {
  if (linkProviders[type]) {
    return {
      label: 'Additional Notes (optional)',
      placeholder: 'Meeting link will be generated automatically',
      help: 'A unique meeting link will be generated for each booking',
      isOff: true,
    }
  }
  const placeholders: Record<string, string> = {
    video_call: 'Enter your video call link',
    in_person: '123 Main St, Suite 100',
  }
  // Types without a placeholder of their own are treated as a phone call. `help` is false, not a
  // text, for all but "video_call".
  return {
    label: 'Location Details (optional)',
    placeholder: placeholders[type] ?? 'Phone number to call',
    help: type === 'video_call' && 'Without one, guests wait for a link from you.',
    isOff: false,
  }
}

export const durationOptions = [15, 20, 30, 45, 60, 90, 120].map((value) => ({
  value,
  label: value < 60 ? `${value} min` : value === 90 ? '1.5 h' : `${value / 60} h`,
}))

export const schedulingModes = [
  { value: 'individual', label: 'You alone', detail: 'Guests meet whoever has this event type' },
  {
    value: 'round_robin',
    label: 'Whoever is free',
    detail: 'A team takes turns, hosts go by their order',
  },
  { value: 'collective', label: 'Everybody', detail: 'Only hours that suit all hosts' },
]

/** The fields that the editor writes. */
export const editedFields = [
  'title',
  'slug',
  'description',
  'duration_minutes',
  'available_durations',
  'color',
  'location_type',
  'location_details',
  'buffer_before_minutes',
  'buffer_after_minutes',
  'min_notice_hours',
  'max_days_ahead',
  'scheduling_mode',
  'allowed_timezones',
  'requires_confirmation',
  'is_group_booking',
  'spots_per_slot',
  'max_attendees',
  'show_remaining_spots',
  'calendar_id',
  'team_id',
] as const

/**
 * Follows `editedFields`: a field added there must also get a default in `newEventType`, or that
 * no longer compiles.
 */
export type EventTypeForm = Pick<MeetingType, (typeof editedFields)[number]>

export const newEventType: EventTypeForm = {
  title: '',
  slug: '',
  description: '',
  duration_minutes: 30,
  available_durations: null,
  color: eventColors[0]!,
  location_type: 'video_call',
  location_details: '',
  buffer_before_minutes: 0,
  buffer_after_minutes: 0,
  min_notice_hours: 24,
  max_days_ahead: 60,
  scheduling_mode: 'individual',
  allowed_timezones: null,
  requires_confirmation: false,
  is_group_booking: false,
  spots_per_slot: 1,
  max_attendees: 1,
  show_remaining_spots: true,
  calendar_id: null,
  team_id: null,
}

/**
 * Copies the edited fields only, so the id and other columns never get into a form. Without a type
 * it returns the shared `newEventType` itself, which callers must spread and not change.
 */
export const formOf = (type: MeetingType | undefined): EventTypeForm =>
  type
    ? (Object.fromEntries(editedFields.map((name) => [name, type[name]])) as EventTypeForm)
    : newEventType

/** The least and the most that its numbers may be. */
const numberLimits = {
  duration_minutes: [5, 1440],
  buffer_before_minutes: [0, 1440],
  buffer_after_minutes: [0, 1440],
  min_notice_hours: [0, 8760],
  max_days_ahead: [0, 730],
  spots_per_slot: [1, 1000],
  max_attendees: [1, 50],
} satisfies Partial<Record<keyof EventTypeForm, [least: number, most: number]>>

export type NumberField = keyof typeof numberLimits
/** A number is missing while another one is typed in its place. */
export type TypedEventType = Omit<EventTypeForm, NumberField> & Record<NumberField, number | null>

/**
 * Typed as plain strings so that `includes` accepts any field name.
 */
const groupFields: readonly string[] = ['spots_per_slot', 'max_attendees']

/** What keeps a form from being saved, by its fields. */
export function mistakesIn(form: TypedEventType): Record<string, string> {
  const mistakes: Record<string, string> = {}
  if (!form.title.trim()) mistakes.title = 'Give it a name that guests understand.'
  for (const [name, [least, most]] of Object.entries(numberLimits)) {
    const value = form[name as NumberField]
    // The group numbers are hidden without group booking, and a mistake nobody can see would block
    // saving.
    const isAsked = form.is_group_booking || !groupFields.includes(name)
    // Both limits are allowed: 5 and 1440 minutes pass, 4 and 1441 don't. Null is tested by itself
    // because it compares like 0 and would pass wherever the least is 0.
    if (isAsked && (value === null || value < least || value > most)) {
      mistakes[name] = `From ${least} to ${most}.`
    }
  }
  return mistakes
}

/** A form without mistakes, as it is stored. What isn't asked stays as it was. */
export function valuesOf(form: TypedEventType, type: MeetingType | undefined): EventTypeForm {
  // What is stored, or the defaults for a new type.
  const { spots_per_slot, max_attendees } = formOf(type)
  const unasked = form.is_group_booking ? {} : { spots_per_slot, max_attendees }
  // The unasked numbers come last so that they win over the typed ones. That also removes the
  // nulls `mistakesIn` lets through, which is what makes the cast hold.
  return { ...(form as EventTypeForm), title: form.title.trim(), ...unasked }
}

/** Adds a length that guests may choose, or takes it away. None at all are null. */
export function toggleDuration(chosen: readonly number[] | null, minutes: number): number[] | null {
  // Either way a new array, so sorting it in place below leaves `chosen` as it was.
  const next = chosen?.includes(minutes)
    ? chosen.filter((each) => each !== minutes)
    : [...(chosen ?? []), minutes]
  // Compared as numbers, since the default sort goes by text and puts 120 before 15. Adding 45 to
  // 30 and 60 gives 30, 45, 60; taking 30 from 30 alone gives null.
  return next.length > 0 ? next.sort((a, b) => a - b) : null
}

/**
 * Leaves out the slug, so an update built from this never changes it.
 */
export const changeOf = ({ slug: _, ...values }: EventTypeForm): RowChange<'meeting_types'> =>
  values
