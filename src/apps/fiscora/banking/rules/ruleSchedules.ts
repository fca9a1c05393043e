import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { nextScheduleRun, type RunTime } from '#lib/banking/ruleSchedules.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'

/** As they are stored: 0 is Sunday. */
export const scheduleDays = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]
export const hasTime = (preset: string) => ['daily', 'weekdays', 'weekly'].includes(preset)

export type RulesSchedule = Row<'ledgra_rules_schedule'>
export interface ScheduleInput extends RunTime {
  name: string
  enabled: boolean
}

const schedules = defineRecords({
  table: 'ledgra_rules_schedule',
  key: 'fiscora-rules-schedules',
  scope: 'company_id',
  order: [['created_at', 'asc']],
  messages: { removed: 'Schedule removed' },
})

const stored = ({ name, preset, time_of_day, day_of_week, enabled }: ScheduleInput) => ({
  name: name.trim(),
  preset,
  time_of_day: time_of_day ?? null,
  day_of_week: day_of_week ?? null,
  enabled,
  next_due_at: nextScheduleRun({ preset, time_of_day, day_of_week }).toISOString(),
})

/** When the company's rules run without anyone. */
export function useRulesSchedules() {
  const { companyId } = useCompanyContext()
  const { rows, isLoading, query } = schedules.useList(companyId)
  return useMemo(
    () => ({
      schedules: rows,
      isLoading,
      query,
      create: async (input: ScheduleInput) => {
        if (!companyId) throw new Error('No company selected')
        await schedules.add({ company_id: companyId, ...stored(input) })
        financeToast.success('Schedule created', {
          description: 'Rules will run on the chosen cadence.',
        })
      },
      update: async (id: string, input: ScheduleInput) => {
        await schedules.update({ id, ...stored(input) })
        financeToast.success('Schedule updated')
      },
      remove: schedules.remove,
      toggle: (id: string, enabled: boolean) => schedules.update({ id, enabled }),
    }),
    [rows, isLoading, query, companyId],
  )
}
