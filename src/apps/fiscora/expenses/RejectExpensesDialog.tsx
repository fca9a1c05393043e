import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import type { FinanceExpense } from '#lib/expenses/expenses.ts'
import { plural } from '#lib/text.ts'
import { decideExpenses } from './useExpenses.ts'

interface RejectExpensesDialogProps {
  expenses: readonly FinanceExpense[]
  onClose: () => void
}

/** Says no, and why, so that whoever handed it in can put it right. */
export function RejectExpensesDialog({ expenses, onClose }: RejectExpensesDialogProps) {
  const [reason, setReason] = useState('')
  const [first] = expenses
  return (
    <FormDialog
      title={
        expenses.length === 1
          ? `Reject “${first!.description}”?`
          : `Reject ${plural(expenses.length, 'expense')}?`
      }
      description={
        first?.status === 'approved' ? 'Its journal entry is taken back as well.' : undefined
      }
      submitLabel="Reject"
      destructive
      size="sm"
      canSubmit={reason.trim() !== ''}
      onSubmit={() => decideExpenses(expenses, reason)}
      onClose={onClose}
    >
      <Field label="Reason" help="Whoever handed it in reads this, can correct it and try again.">
        <Textarea value={reason} onChange={({ target }) => setReason(target.value)} />
      </Field>
    </FormDialog>
  )
}
