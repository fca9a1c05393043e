import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useFormValues } from '#core/ui/useFormValues.ts'
import { validateBankTransaction } from '#lib/banking/bankTransactions.ts'
import { localToday } from '#lib/day.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { bankAccounts } from '../../trade/choices.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import { createTransaction } from './bankTransactions.ts'

interface NewLineDialogProps {
  bankAccountId?: string
  onClose: () => void
}

/** A movement that no file and no feed tells of. */
export function NewLineDialog({ bankAccountId, onClose }: NewLineDialogProps) {
  const { companyId } = useCompanyContext()
  const banks = bankAccounts.useList(companyId).rows
  const [values, set] = useFormValues({
    bank_account_id: bankAccountId ?? (banks.length === 1 ? banks[0]!.id : ''),
    date: localToday() as string | null,
    description: '',
    amount: '',
    txn_type: 'debit' as 'debit' | 'credit',
    reference: '',
  })
  const currency = banks.find(({ id }) => id === values.bank_account_id)?.currency ?? 'USD'
  const submit = async () => {
    const issues = validateBankTransaction(values)
    if (issues.length > 0) {
      return formErrors(issues)
    }
    await createTransaction(companyId, values)
  }
  return (
    <FormDialog title="New line" submitLabel="Add line" onSubmit={submit} onClose={onClose}>
      <Field label="Bank account" name="bank_account_id">
        <BankAccountSelect
          value={values.bank_account_id}
          onValueChange={(bank_account_id) => set({ bank_account_id })}
        />
      </Field>
      <Field label="Date" name="date">
        <DatePicker value={values.date} onValueChange={(date) => set({ date })} />
      </Field>
      <Field label="Description" name="description" className="col-span-2">
        <Input value={values.description} onValueChange={(description) => set({ description })} />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          value={values.amount}
          currency={currency}
          prefix={currency}
          onChange={(amount) => set({ amount })}
        />
      </Field>
      <Field label="Direction" name="txn_type">
        <SegmentedControl
          label="Direction"
          options={[
            { value: 'debit', label: 'Money out' },
            { value: 'credit', label: 'Money in' },
          ]}
          value={values.txn_type}
          onValueChange={(txn_type) => set({ txn_type })}
        />
      </Field>
      <Field label="Reference" optional className="col-span-2">
        <Input value={values.reference} onValueChange={(reference) => set({ reference })} />
      </Field>
    </FormDialog>
  )
}
