import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { type ActivityType, loggedTypes } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { storedMoment } from '../records/rows.ts'
import { activityLooks } from './looks.ts'
import { toScheduledAt } from './scheduledAt.ts'

interface LogActivityDialogProps {
  day?: Day
  dealId?: string
  onClose: () => void
}

/** A call that was made, or one to make. */
export function LogActivityDialog({ day, dealId = '', onClose }: LogActivityDialogProps) {
  const { deals, addActivities } = useCrm()
  const [type, setType] = useState<ActivityType>('call')
  const [title, setTitle] = useState('')
  const [deal, setDeal] = useState(dealId)
  const [date, setDate] = useState<Day | null>(day ?? localToday())
  const [time, setTime] = useState('')
  const [description, setDescription] = useState('')
  const [isDone, setDone] = useState(false)
  return (
    <FormDialog
      title="Log activity"
      submitLabel="Save"
      onClose={onClose}
      onSubmit={() => {
        if (!title.trim()) return { title: 'What is it about?' }
        if (!date) return { date: 'Choose a day.' }
        const scheduledAt = toScheduledAt(date, time)
        addActivities([
          {
            type,
            title: title.trim(),
            description: description.trim(),
            dealId: deal,
            scheduledAt,
            completedAt: isDone ? storedMoment() : null,
          },
        ])
        return {}
      }}
    >
      <SegmentedControl
        label="Type"
        className="col-span-2"
        value={type}
        onValueChange={setType}
        options={loggedTypes.map((each) => {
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
