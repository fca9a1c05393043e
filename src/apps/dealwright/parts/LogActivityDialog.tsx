/*
 * Logs a new activity or edits an existing one. The fields are filled once at mount, with the
 * stored moment split into a local day and a time of day. On submit they are put together again
 * into one object, which is added whole or compared with the activity so that just the differences
 * are saved. The stored moments are carried over where nobody changed them.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { changesOf } from '#lib/changes.ts'
import { type Day, dayOf, localToday } from '#lib/day.ts'
import { type Activity, type ActivityType, loggedTypes } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { storedMoment } from '../records/rows.ts'
import { activityLooks } from './looks.ts'
import { toScheduledAt } from './scheduledAt.ts'

interface LogActivityDialogProps {
  /** The one that is changed; without it, one is added. */
  activity?: Activity
  /**
   * Used for a new activity; an existing one brings its own day.
   */
  day?: Day
  dealId?: string
  onClose: () => void
}

/** A call that was made, or one to make. */
export function LogActivityDialog({
  activity,
  day = localToday(),
  dealId = '',
  onClose,
}: LogActivityDialogProps) {
  const { deals, addActivities, updateActivity } = useCrm()
  const [type, setType] = useState<ActivityType>(activity?.type ?? 'call')
  const [title, setTitle] = useState(activity?.title ?? '')
  const [deal, setDeal] = useState(activity?.dealId ?? dealId)
  // Read in local time, so the day and the time below match the clock of whoever edits.
  const at = activity && new Date(activity.scheduledAt)
  // Remembers what the day and time fields began with, for the comparison on submit. It is state
  // without a setter, so it stays the same through later renders even if the activity prop
  // changes. A new activity starts with an empty time.
  const [first] = useState({
    date: at ? dayOf(at) : day,
    time: at ? at.toTimeString().slice(0, 5) : '',
  })
  const [date, setDate] = useState<Day | null>(first.date)
  const [time, setTime] = useState(first.time)
  const [description, setDescription] = useState(activity?.description ?? '')
  // Just whether it is done is held here; the moment of completion is settled on submit.
  const [isDone, setDone] = useState(Boolean(activity?.completedAt))
  return (
    <FormDialog
      title={activity ? 'Edit activity' : 'Log activity'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={() => {
        // A title and a day are required, and the first one missing is reported. The time may stay
        // empty.
        if (!title.trim()) return { title: 'What is it about?' }
        if (!date) return { date: 'Choose a day.' }
        // The scheduled moment has three cases. An edit with day and time untouched keeps the
        // stored one exactly: 14:30:45 shows as 14:30, and building it anew from the fields would
        // lose the seconds. An activity that is done, dated today and without a time gets the
        // present moment. The rest is built from the day and the time. Likewise, completedAt keeps
        // its earlier moment while the box stays ticked, gets the present one when it is newly
        // ticked and becomes null when it is cleared.
        const wanted = {
          type,
          title: title.trim(),
          description: description.trim(),
          dealId: deal,
          scheduledAt:
            activity && date === first.date && time === first.time
              ? activity.scheduledAt
              : // What was just done wasn't done at nine.
                isDone && !time && date === localToday()
                ? storedMoment()
                : toScheduledAt(date, time),
          completedAt: isDone ? (activity?.completedAt ?? storedMoment()) : null,
        }
        // For a new activity this is undefined and the whole object is added. For an edit with no
        // difference, neither branch runs and the dialog just ends without a write.
        const changed = activity && changesOf(activity, wanted)
        if (!activity) addActivities([wanted])
        else if (changed) updateActivity(activity.id, changed)
        return {}
      }}
    >
      <SegmentedControl
        label="Type"
        className="col-span-2"
        value={type}
        onValueChange={setType}
        options={loggedTypes.map((each) => {
          // Takes icon and label from activityLooks, as the activity rows do, so a type looks the
          // same in both places.
          const { icon: Icon, label } = activityLooks[each]
          return {
            value: each as ActivityType,
            label: (
              <>
                <Icon aria-hidden />
                {label}
              </>
            ),
          }
        })}
      />
      <Field label="Title" name="title" className="col-span-2">
        <Input value={title} onChange={({ target }) => setTitle(target.value)} />
      </Field>
      <Field label="Deal" optional className="col-span-2">
        <Combobox
          value={deal || null}
          onValueChange={setDeal}
          placeholder="No deal"
          options={deals.map(({ id, title: text, companyName }) => ({
            value: id,
            text,
            detail: companyName,
          }))}
        />
      </Field>
      <Field label="Day" name="date">
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="Time" optional>
        <Input type="time" value={time} onChange={({ target }) => setTime(target.value)} />
      </Field>
      <Field label="Description" optional className="col-span-2">
        <Textarea value={description} onChange={({ target }) => setDescription(target.value)} />
      </Field>
      <Checkbox checked={isDone} onCheckedChange={setDone} label="Done already" />
    </FormDialog>
  )
}
