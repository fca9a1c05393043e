import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { parseDayList } from '#lib/trade/parseDayList.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { saveReminderSettings } from './reminders.ts'

interface ReminderSettingsFormProps {
  stored: Row<'ledgra_payment_reminder_settings'> | null
}

export function ReminderSettingsForm({ stored }: ReminderSettingsFormProps) {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('sales.edit')
  const [enabled, setEnabled] = useState(stored?.enabled ?? false)
  const [overdue, setOverdue] = useState(
    (stored?.reminder_days_overdue ?? [3, 7, 14, 30]).join(', '),
  )
  const [before, setBefore] = useState((stored?.before_due_days ?? []).join(', '))
  const [message, setMessage] = useState(stored?.custom_message ?? '')
  const save = async () => {
    await saveReminderSettings({
      company_id: companyId!,
      enabled,
      reminder_days_overdue: parseDayList(overdue),
      before_due_days: parseDayList(before),
      custom_message: message || null,
    })
  }
  return (
    <Form onSubmit={save}>
      <fieldset
        disabled={!canEdit}
        className="grid grid-cols-2 gap-4 rounded-lg border bg-card p-4"
      >
        <div className="col-span-2">
          <Checkbox
            label="Automated reminders"
            description="Run by the daily scheduler. Customers receive a branded email per cadence below."
            checked={enabled}
            onCheckedChange={setEnabled}
          />
        </div>
        <Field label="Days overdue cadence" help="Comma-separated day counts after the due date.">
          <Input value={overdue} placeholder="3, 7, 14, 30" onValueChange={setOverdue} />
        </Field>
        <Field label="Days before due" help="Optional pre-due reminders. Leave blank to disable.">
          <Input value={before} placeholder="3" onValueChange={setBefore} />
        </Field>
        <Field label="Custom message" optional className="col-span-2">
          <Textarea
            value={message}
            placeholder="Thank you for your business. Please let us know if you have any questions."
            onChange={({ target }) => setMessage(target.value)}
          />
        </Field>
        {canEdit && (
          <Button type="submit" className="justify-self-start">
            Save
          </Button>
        )}
      </fieldset>
    </Form>
  )
}
