/*
 * Lets the reader choose which letters go out about bookings, with hours and a text for some of
 * them. The outer component gets the stored preferences, and the form lays its edits over them
 * through `useEdits`. Nothing is stored before Save, which stays disabled while nothing has
 * changed or an hours field in use is out of range. Saving writes the full set and then settles
 * the edits.
 */
import {
  Bell,
  CalendarClock,
  CalendarX,
  CircleCheck,
  type LucideIcon,
  MessageSquareHeart,
  User,
  Users,
} from 'lucide-react'
import { useEdits } from '#core/frame/useEdits.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type NotificationPreferences,
  useDaymarkNotificationPreferences,
} from '../records/preferences.ts'

/** Which letters go out about the reader's bookings. */
export default function Notifications() {
  // The form is created inside the function given to `QueryView`, which also gets the query and
  // the failure text, so the form itself has no loading or error state.
  const { query, values, save } = useDaymarkNotificationPreferences()
  return (
    <QueryView query={query} failure="Your choices could not be loaded.">
      {() => <NotificationForm stored={values} onSave={save} />}
    </QueryView>
  )
}

/**
 * The two numeric preferences, which share an input, a range check and a fallback on saving.
 */
type HoursField = 'reminder_hours' | 'followup_delay_hours'
/** Hours are missing while others are typed in their place. */
type TypedPreferences = Omit<NotificationPreferences, HoursField> &
  Record<HoursField, number | null>

/**
 * The upper end for both fields, 30 days; only the lower ends differ.
 */
const mostHours = 720
/** A reminder that leaves as the meeting begins comes too late. */
const leastHours: Record<HoursField, number> = { reminder_hours: 1, followup_delay_hours: 0 }

interface NotificationFormProps {
  stored: NotificationPreferences
  /**
   * Takes the full set with both hours filled in, not just what has changed.
   */
  onSave: (change: NotificationPreferences) => Promise<unknown>
}

function NotificationForm({ stored, onSave }: NotificationFormProps) {
  // Typed as `TypedPreferences`, so that an emptied hours field can be held as null while somebody
  // types. `values` is what the form shows, and the length of `changed` decides whether Save and
  // Discard are offered.
  const { values, changed, edit, discard, settle } = useEdits<TypedPreferences>(
    'daymark-notifications',
    stored,
  )
  // Props for one switch row, spread into it so that the field's name is written once. `=== true`
  // is needed because `values[name]` may also be a number or a text. The type admits the hours
  // fields as well, but they would read as off, so pass only fields that are on or off.
  const toggle = (name: keyof NotificationPreferences) => ({
    checked: values[name] === true,
    onChange: (isOn: boolean) => edit({ [name]: isOn }),
  })
  // An emptied input becomes null, not 0: `Number('')` is 0, which would count as a valid delay
  // for follow-ups and put a 0 back into the field being retyped. Null is shown as an empty input
  // again.
  const hours = (name: HoursField) => (
    <NumericInput
      className="w-32"
      value={String(values[name] ?? '')}
      suffix="hours"
      onChange={(text) => edit({ [name]: text === '' ? null : Number(text) })}
    />
  )
  // Gives the message for a field out of range, or undefined when it is fine. Both ends are
  // allowed: a reminder passes with 1 and 720 and fails with 0, while a follow-up may have 0.
  const mistakeIn = (name: HoursField) => {
    const value = values[name]
    // The test for null has to stay: in a comparison null counts as 0, which would pass for the
    // follow-up delay.
    const isFine = value !== null && value >= leastHours[name] && value <= mostHours
    return isFine ? undefined : `From ${leastHours[name]} to ${mostHours} hours.`
  }
  // Hours count only while their switch is on. With it off the field is hidden, and a mistake in
  // it would block Save with no message in sight. The result is a text, false or undefined, hence
  // `Boolean` at the button.
  const isWrong =
    (values.email_reminder && mistakeIn('reminder_hours')) ||
    (values.email_followup && mistakeIn('followup_delay_hours'))
  // Switching reminders or follow-ups off hides the fields that belong to them, but edits only the
  // switch, so what was typed there is back when it is switched on again.
  return (
    <div className="flex max-w-3xl flex-col gap-8">
      <Section
        title="Letters about bookings"
        description="To your guests, and to you where you say so below."
      >
        <div className="divide-y rounded-lg border bg-card">
          <NotificationToggleRow
            icon={CircleCheck}
            label="Confirmations"
            description="When something is booked or asked for, with a file for calendars"
            {...toggle('email_confirmation')}
          />
          <NotificationToggleRow
            icon={CalendarX}
            label="Cancellations"
            description="When a booking is cancelled or declined"
            {...toggle('email_cancellation')}
          />
          <NotificationToggleRow
            icon={CalendarClock}
            label="Moved bookings"
            description="When a booking gets another time"
            {...toggle('email_reschedule')}
          />
          <NotificationToggleRow
            icon={Bell}
            label="Reminders"
            description="Before a meeting"
            {...toggle('email_reminder')}
          />
          {values.email_reminder && (
            <Field
              layout="row"
              label="Remind before"
              error={mistakeIn('reminder_hours')}
              className="px-4 py-3 pl-15"
            >
              {hours('reminder_hours')}
            </Field>
          )}
          <NotificationToggleRow
            icon={MessageSquareHeart}
            label="Follow-ups"
            description="A word of thanks after a meeting"
            badge="Guests only"
            {...toggle('email_followup')}
          />
          {values.email_followup && (
            <div className="flex flex-col gap-3 px-4 py-3 pl-15">
              <Field layout="row" label="Send after" error={mistakeIn('followup_delay_hours')}>
                {hours('followup_delay_hours')}
              </Field>
              <Field label="What it says">
                <Textarea
                  dir="auto"
                  maxLength={5000}
                  placeholder="It was good to talk. Write back if anything is open."
                  value={values.followup_message}
                  onChange={({ target }) => edit({ followup_message: target.value })}
                />
              </Field>
            </div>
          )}
        </div>
      </Section>
      <Section title="Letters to you">
        <div className="divide-y rounded-lg border bg-card">
          <NotificationToggleRow
            icon={User}
            label="As a host"
            description="About what guests book with you"
            {...toggle('notify_as_host')}
          />
          <NotificationToggleRow
            icon={Users}
            label="As a guest"
            description="About what you book with others here"
            {...toggle('notify_as_guest')}
          />
        </div>
      </Section>
      <div className="flex gap-2">
        <Button
          disabled={changed.length === 0 || Boolean(isWrong)}
          onClick={async () => {
            // Hours can still be null here when their switch is off, as `isWrong` passes over them
            // then. The stored number takes their place, because the stored type has no null: with
            // 24 stored and the field emptied, 24 is written again.
            await onSave({
              ...values,
              reminder_hours: values.reminder_hours ?? stored.reminder_hours,
              followup_delay_hours: values.followup_delay_hours ?? stored.followup_delay_hours,
            })
            // Comes after the awaited save on purpose: if that throws, this line is not reached
            // and the edits are not settled.
            await settle('daymark_notification_preferences')
          }}
        >
          Save
        </Button>
        {changed.length > 0 && (
          <Button variant="ghost" onClick={discard}>
            Discard changes
          </Button>
        )}
      </div>
    </div>
  )
}

/**
 * `toggle` supplies `checked` and `onChange`; the rest is written out at each row.
 */
interface NotificationToggleRowProps {
  /**
   * The component, not an element, as the row sets its size and hides it from screen readers.
   */
  icon: LucideIcon
  /**
   * Shown as text and also given to the switch as its accessible name, since the visible text is
   * not tied to it.
   */
  label: string
  description: string
  checked: boolean
  onChange: (isOn: boolean) => void
  /**
   * A short limit beside the label, such as who gets the letter; without it no badge is drawn.
   */
  badge?: string
}

/**
 * Keeps no state: the switch shows `checked` and reports a click through `onChange`, so it turns
 * only once the form's values have changed.
 */
const NotificationToggleRow = ({
  icon: Icon,
  label,
  description,
  checked,
  onChange,
  badge,
}: NotificationToggleRowProps) => (
  <div className="flex items-center gap-3 px-4 py-3">
    <span className="grid size-8 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
      <Icon aria-hidden className="size-4" />
    </span>
    <div className="min-w-0 flex-1">
      <p className="flex items-center gap-2 font-medium">
        {label} {badge && <Badge>{badge}</Badge>}
      </p>
      <p className="text-muted-foreground text-xs">{description}</p>
    </div>
    <OutsideField>
      <Switch aria-label={label} checked={checked} onCheckedChange={onChange} />
    </OutsideField>
  </div>
)
