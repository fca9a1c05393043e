import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { nextScheduleRun, schedulePresets } from '#lib/banking/ruleSchedules.ts'
import {
  hasTime,
  type RulesSchedule,
  type ScheduleInput,
  scheduleDays,
  useRulesSchedules,
} from './ruleSchedules.ts'

interface RuleScheduleDialogProps {
  schedule?: RulesSchedule
  onClose: () => void
}

/** When the rules run by themselves. */
export function RuleScheduleDialog({ schedule, onClose }: RuleScheduleDialogProps) {
  const { create, update } = useRulesSchedules()
  const { moment: writeMoment } = useNotation()
  const [values, setValues] = useState<ScheduleInput>({
    name: schedule?.name ?? '',
    preset: schedule?.preset ?? 'daily',
    time_of_day: schedule?.time_of_day ?? '03:00',
    day_of_week: schedule?.day_of_week ?? 1,
    enabled: schedule?.enabled ?? true,
  })
  const set = (change: Partial<ScheduleInput>) => setValues((now) => ({ ...now, ...change }))
  const isTime = /^([01]\d|2[0-3]):[0-5]\d$/.test(values.time_of_day ?? '')
  const submit = async () => {
    if (!values.name.trim()) return { name: 'Give the schedule a name.' }
    if (hasTime(values.preset) && !isTime) return { time: 'Write the time like 09:30.' }
    const input = {
      ...values,
      time_of_day: hasTime(values.preset) ? values.time_of_day : null,
      day_of_week: values.preset === 'weekly' ? values.day_of_week : null,
    }
    await (schedule ? update(schedule.id, input) : create(input))
  }
  return (
    <FormDialog
      title={schedule ? 'Edit schedule' : 'New schedule'}
      submitLabel="Save"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          value={values.name}
          placeholder="e.g. Every night"
          onValueChange={(name) => set({ name })}
        />
      </Field>
      <Field label="Runs">
        <Select
          aria-label="Runs"
          options={Object.entries(schedulePresets).map(([value, label]) => ({ value, label }))}
          value={values.preset}
          onValueChange={(preset) => set({ preset })}
        />
      </Field>
      {hasTime(values.preset) && (
        <Field label="Time (UTC)" name="time">
          <Input
            type="time"
            value={values.time_of_day ?? ''}
            onValueChange={(time_of_day) => set({ time_of_day })}
          />
        </Field>
      )}
      {values.preset === 'weekly' && (
        <Field label="Day">
          <Select
            aria-label="Day"
            options={scheduleDays.map((label, i) => ({ value: String(i), label }))}
            value={String(values.day_of_week ?? 1)}
            onValueChange={(day) => set({ day_of_week: Number(day) })}
          />
        </Field>
      )}
      {(isTime || !hasTime(values.preset)) && (
        <p className="col-span-2 text-muted-foreground">
          Next on {writeMoment(nextScheduleRun(values))}, your time.
        </p>
      )}
    </FormDialog>
  )
}
