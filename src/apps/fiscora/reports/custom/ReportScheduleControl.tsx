import { Save } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail } from '#lib/email.ts'
import {
  type ReportSchedule,
  reportFrequencies,
  type SavedCustomReport,
} from '#lib/reports/customReport.ts'
import { financeToast } from '../../kit/financeToast.ts'

interface ReportScheduleControlProps {
  report: SavedCustomReport
  onSchedule: (id: string, schedule: ReportSchedule) => Promise<void>
}

const frequencies = Object.entries(reportFrequencies).map(([value, label]) => ({
  value: value as ReportSchedule['frequency'],
  label,
}))
const unplanned: ReportSchedule = { frequency: 'off', email: '' }

/** How often a report goes to whom. */
export function ReportScheduleControl({ report, onSchedule }: ReportScheduleControlProps) {
  const { id, name, schedule: saved = unplanned } = report
  const [{ frequency, email }, setSchedule] = useState(saved)
  const isChanged = frequency !== saved.frequency || email !== saved.email
  const save = async () => {
    if (frequency !== 'off' && !isEmail(email.trim())) {
      financeToast.error('Enter a delivery email for the schedule')
      return
    }
    // The reason of a refusal is shown by the write itself.
    await onSchedule(id, { frequency, email }).catch(() => {})
  }
  return (
    <form
      className="flex items-center gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
    >
      <Select
        aria-label={`Schedule frequency for ${name}`}
        className="w-28"
        options={frequencies}
        value={frequency}
        onValueChange={(next) => setSchedule({ frequency: next, email })}
      />
      <Input
        aria-label={`Schedule email for ${name}`}
        placeholder="email@…"
        className="w-48"
        value={email}
        onValueChange={(next) => setSchedule({ frequency, email: next })}
      />
      <Button
        size="icon"
        variant={isChanged ? 'default' : 'ghost'}
        aria-label={`Save schedule for ${name}`}
        title={isChanged ? 'Save schedule (unsaved changes)' : 'Save schedule'}
        onClick={save}
      >
        <Save aria-hidden />
      </Button>
    </form>
  )
}
