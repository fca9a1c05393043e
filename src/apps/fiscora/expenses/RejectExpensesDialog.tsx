import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import type { Day } from '#lib/day.ts'
import type { FinanceExpense } from '#lib/expenses/expenses.ts'
import { plural } from '#lib/text.ts'
import { dayToTakeBackOf } from '../kit/useConfirmOn.tsx'
import { decideExpenses } from './useExpenses.ts'

interface RejectExpensesDialogProps {
  expenses: readonly FinanceExpense[]
  onClose: () => void
}

/** Says no, and why, so that whoever handed it in can put it right. */
export function RejectExpensesDialog({ expenses, onClose }: RejectExpensesDialogProps) {
  const [reason, setReason] = useState('')
  const [first] = expenses
  const posted = expenses.length === 1 ? first?.journal_entry_id : null
  const [day, setDay] = useState<Day | null>()
  const proposed = useQuery({ ...dayToTakeBackOf(posted ?? ''), enabled: Boolean(posted) }).data
  const date = day === undefined ? (proposed ?? null) : day
  return (
    <FormDialog
      title={
        expenses.length === 1
          ? `Reject “${first!.description}”?`
          : `Reject ${plural(expenses.length, 'expense')}?`
      }
      description={
        first?.status === 'approved'
          ? 'Its journal entry is taken back as well.'
          : first?.status === 'reimbursed'
            ? 'Its journal entry is taken back. The payment stays, so whoever got it owes the amount.'
            : undefined
      }
      submitLabel="Reject"
      destructive
      size="sm"
      canSubmit={reason.trim() !== '' && !(posted && !date)}
      onSubmit={() => decideExpenses(expenses, reason, date ?? undefined)}
      onClose={onClose}
    >
      <Field label="Reason" help="Whoever handed it in reads this, can correct it and try again.">
        <Textarea value={reason} onChange={({ target }) => setReason(target.value)} />
      </Field>
      {posted && (
        <Field label="Taken back on">
          <DatePicker value={date} onValueChange={setDay} />
        </Field>
      )}
    </FormDialog>
  )
}
