import { useState } from 'react'
import { whereLetterLies } from '#core/data/keptLetters.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { type Day, utcToday } from '#lib/day.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { contacts } from '../../trade/choices.ts'
import { generateStatement } from './statements.ts'

export function GenerateStatementDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { rows } = contacts.useList(companyId)
  const customers = rows.filter(
    ({ is_active, contact_type }) => is_active && contact_type !== 'vendor',
  )
  const today = utcToday()
  const [chosen, setChosen] = useState<string>()
  const [start, setStart] = useState<Day | null>(`${today.slice(0, 8)}01`)
  const [end, setEnd] = useState<Day | null>(today)
  const [message, setMessage] = useState('')
  const [wantsMail, setWantsMail] = useState(false)
  const customer = customers.find(({ id }) => id === chosen) ?? customers[0]
  const autoSend = wantsMail && Boolean(customer?.email)
  const isTurned = Boolean(start && end && start > end)

  const generate = async () => {
    const { email } = await generateStatement({
      companyId: companyId!,
      contactId: customer!.id,
      periodStart: start!,
      periodEnd: end!,
      autoSend,
      ...(message.trim() && { message: message.trim() }),
    })
    if (!autoSend) financeToast.success('Statement generated')
    else if (email?.sent) financeToast.success(`Statement emailed to ${customer!.email}`)
    else {
      financeToast.warn('Statement generated, but not emailed', {
        description: await whereLetterLies(),
      })
    }
  }
  return (
    <FormDialog
      title="New statement"
      submitLabel={autoSend ? 'Generate & email' : 'Generate'}
      canSubmit={Boolean(customer && start && end) && !isTurned}
      onSubmit={generate}
      onClose={onClose}
    >
      <Field label="Customer" className="col-span-2">
        <Combobox
          value={customer?.id ?? null}
          placeholder="No customers yet"
          options={customers.map(({ id, name, display_name, email }) => ({
            value: id,
            text: display_name || name || 'Unnamed customer',
            detail: email ?? '(no email)',
          }))}
          onValueChange={setChosen}
        />
      </Field>
      <Field label="Period start">
        <DatePicker value={start} onValueChange={setStart} />
      </Field>
      <Field
        label="Period end"
        error={isTurned ? 'Period start must be on or before period end.' : undefined}
      >
        <DatePicker value={end} onValueChange={setEnd} />
      </Field>
      <Field label="Message" optional className="col-span-2">
        <Textarea
          value={message}
          placeholder="Appears at top of the emailed statement."
          onChange={({ target }) => setMessage(target.value)}
        />
      </Field>
      <div className="col-span-2">
        <Checkbox
          label="Email immediately"
          description={customer?.email ?? 'Customer has no email on file'}
          disabled={!customer?.email}
          checked={autoSend}
          onCheckedChange={setWantsMail}
        />
      </div>
    </FormDialog>
  )
}
