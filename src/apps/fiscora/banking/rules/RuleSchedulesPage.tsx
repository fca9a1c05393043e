import { CalendarClock, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import {
  formatRelativeDue,
  nextScheduleRun,
  type SchedulePreset,
  schedulePresets,
} from '#lib/banking/ruleSchedules.ts'
import { readObject } from '#lib/read.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { type RulesSchedule, type ScheduleInput, useRulesSchedules } from './ruleSchedules.ts'

const days = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const hasTime = (preset: string) => ['daily', 'weekdays', 'weekly'].includes(preset)

function cadence({ preset, time_of_day, day_of_week }: RulesSchedule): string {
  const name = schedulePresets[preset as SchedulePreset] ?? preset
  const on = preset === 'weekly' ? ` on ${days[day_of_week ?? 1]}` : ''
  return `${name}${on}${hasTime(preset) ? ` at ${time_of_day ?? '09:00'} UTC` : ''}`
}

function lastRun({ last_run_at, last_result, last_error }: RulesSchedule) {
  if (!last_run_at) return 'Not yet'
  const { applied = 0, posted = 0 } = readObject(last_result)
  const text = `${formatRelativeDue(last_run_at)}: ${applied} classified, ${posted} posted`
  if (!last_error) return text
  return (
    <Tooltip content={last_error}>
      <span className="text-warning">{text}, with problems</span>
    </Tooltip>
  )
}

export default function RuleSchedulesPage() {
  const { schedules, query, remove, toggle } = useRulesSchedules()
  const canEdit = useMay('banking.edit')
  const [edited, setEdited] = useState<RulesSchedule | 'new'>()
  const add: Command = {
    id: 'rules-schedule.add',
    label: 'New schedule',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])
  const columns = useMemo<Column<RulesSchedule>[]>(
    () => [
      { id: 'name', header: 'Schedule', width: 200, cell: ({ name }) => name },
      { id: 'cadence', header: 'Runs', cell: cadence },
      {
        id: 'next',
        header: 'Next run',
        width: 130,
        cell: ({ enabled, next_due_at }) => (enabled ? formatRelativeDue(next_due_at) : '—'),
      },
      { id: 'last', header: 'Last run', width: 280, cell: lastRun },
      {
        id: 'enabled',
        header: 'On',
        width: 60,
        cell: ({ id, name, enabled }) => (
          <Switch
            aria-label={`${name} is on`}
            checked={enabled}
            disabled={!canEdit}
            onClick={(event) => event.stopPropagation()}
            onCheckedChange={(on) => void toggle(id, on)}
          />
        ),
      },
    ],
    [canEdit, toggle],
  )
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          The rules run by themselves, also while nobody has this open.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Schedules"
        columns={columns}
        rows={query.data && schedules}
        query={query}
        rowId={({ id }) => id}
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={({ id }) => [
          {
            id: `rules-schedule.remove.${id}`,
            label: 'Remove',
            icon: Trash2,
            destructive: true,
            available: canEdit,
            run: () => remove(id),
          },
        ]}
        fill
        empty={
          <EmptyState
            icon={CalendarClock}
            title="No schedule yet"
            description="Have the rules look at new lines each hour, night or week."
            command={add}
          />
        }
      />
      {edited && (
        <ScheduleDialog
          schedule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

function ScheduleDialog({ schedule, onClose }: { schedule?: RulesSchedule; onClose: () => void }) {
  const { create, update } = useRulesSchedules()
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
            options={days.map((label, i) => ({ value: String(i), label }))}
            value={String(values.day_of_week ?? 1)}
            onValueChange={(day) => set({ day_of_week: Number(day) })}
          />
        </Field>
      )}
      {(isTime || !hasTime(values.preset)) && (
        <p className="col-span-2 text-muted-foreground">
          Next on{' '}
          {nextScheduleRun(values).toLocaleString(undefined, {
            dateStyle: 'medium',
            timeStyle: 'short',
          })}
          , your time.
        </p>
      )}
    </FormDialog>
  )
}
