/*
 * Lets an editor set from when and until when a section is shown. Stored moments are split into a
 * local day and a time for the fields, changed there, and put together again as UTC text on each
 * render. Those joined values feed both the hints in the form and `onSave`, so the hints speak of
 * exactly what would be stored. Nothing is stored before the form is submitted or cleared.
 */
import { CalendarClock } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { type Day, dayOf } from '#lib/day.ts'

interface ContentScheduleButtonProps {
  publishAt: string | null
  expireAt: string | null
  isDraft: boolean
  /**
   * Gets both ends each time, also when only one was changed. `null` stands for no limit at that
   * end.
   */
  onSave: (publishAt: string | null, expireAt: string | null) => unknown
}

interface LocalMoment {
  day: Day | null
  /**
   * Hours and minutes as `HH:MM`, or empty where no time was chosen.
   */
  time: string
}

/**
 * A time needs two digits in each part: 9 and 5 become `09:05`, not `9:5`.
 */
const pad = (part: number) => String(part).padStart(2, '0')

function toLocal(moment: string | null): LocalMoment {
  // No moment gives two empty fields, which `toMoment` turns back into `null`.
  if (!moment) return { day: null, time: '' }
  const at = new Date(moment)
  // Day and time are both read by the local clock, as `toMoment` reads them back by it. Seconds
  // are dropped, so what is saved falls on a whole minute.
  return { day: dayOf(at), time: `${pad(at.getHours())}:${pad(at.getMinutes())}` }
}

/** A day without a time begins at midnight, by the clock of whoever chose it. */
const toMoment = ({ day, time }: LocalMoment) =>
  day && new Date(`${day}T${time || '00:00'}`).toISOString()

/** From when and until when visitors see a published section. */
export function ContentScheduleButton(props: ContentScheduleButtonProps) {
  const { publishAt, expireAt, isDraft, onSave } = props
  // Read from the props on the first render only, so a newer version of the section doesn't
  // overwrite what is being chosen.
  const [from, setFrom] = useState(() => toLocal(publishAt))
  const [until, setUntil] = useState(() => toLocal(expireAt))
  // `null` as long as no day is chosen, even if a time is, so a time alone is never saved.
  const start = toMoment(from)
  // Both ends are ISO texts in UTC, so comparing them as strings below compares them in time.
  // Equal moments also bring up the warning, since no time would lie between them.
  const end = toMoment(until)
  return (
    <Popover
      align="end"
      className="w-72"
      title={
        <span className="flex items-center gap-1.5">
          <CalendarClock aria-hidden className="size-4" /> Content Schedule
        </span>
      }
      trigger={
        <IconButton
          icon={CalendarClock}
          label="Content schedule"
          className={publishAt || expireAt ? 'text-primary' : undefined}
        />
      }
    >
      <Form onSubmit={async () => void (await onSave(start, end))} aria-label="Content schedule">
        <MomentField label="Publish at" value={from} onChange={setFrom} />
        <MomentField label="Expire at" value={until} onChange={setUntil} />
        {isDraft && start && (
          <p className="text-muted-foreground text-xs">
            It is still a draft. Publish it as well, and visitors see it from then on.
          </p>
        )}
        {!isDraft && start && Date.parse(start) > Date.now() && (
          <p className="text-muted-foreground text-xs">Visitors don’t see it until then.</p>
        )}
        {start && end && end <= start && (
          <p className="text-warning text-xs">
            It expires before it is published, so nobody sees it.
          </p>
        )}
        <div className="flex justify-end gap-2">
          <Button
            variant="ghost"
            size="sm"
            onClick={() => {
              // Setting the state doesn't change `start` and `end` of this render, so `onSave`
              // gets its two `null`s directly.
              setFrom(toLocal(null))
              setUntil(toLocal(null))
              return onSave(null, null)
            }}
          >
            Clear
          </Button>
          <Button type="submit" size="sm">
            Save Schedule
          </Button>
        </div>
      </Form>
    </Popover>
  )
}

interface MomentFieldProps {
  label: string
  value: LocalMoment
  onChange: (value: LocalMoment) => void
}

/**
 * Every change passes on the whole moment with one half replaced, so choosing a day keeps the time
 * and the other way round.
 */
const MomentField = ({ label, value, onChange }: MomentFieldProps) => (
  <Field label={label}>
    <div className="flex gap-2">
      <DatePicker
        className="min-w-0 flex-1"
        value={value.day}
        onValueChange={(day) => onChange({ ...value, day })}
      />
      <Input
        type="time"
        aria-label={`${label}, time`}
        className="w-24"
        value={value.time}
        onValueChange={(time) => onChange({ ...value, time })}
      />
    </div>
  </Field>
)
