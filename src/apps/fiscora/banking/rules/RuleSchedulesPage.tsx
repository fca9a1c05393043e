import { CalendarClock, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import {
  formatRelativeDue,
  type SchedulePreset,
  schedulePresets,
} from '#lib/banking/ruleSchedules.ts'
import { readObject } from '#lib/read.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { RuleScheduleDialog } from './RuleScheduleDialog.tsx'
import { hasTime, type RulesSchedule, scheduleDays, useRulesSchedules } from './ruleSchedules.ts'

function cadence({ preset, time_of_day, day_of_week }: RulesSchedule): string {
  const name = schedulePresets[preset as SchedulePreset] ?? preset
  const on = preset === 'weekly' ? ` on ${scheduleDays[day_of_week ?? 1]}` : ''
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
        <RuleScheduleDialog
          schedule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
