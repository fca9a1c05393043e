import { ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { buildTransferTransactions, validateBankTransfer } from '#lib/banking/transfers.ts'
import { localToday } from '#lib/day.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { bankAccounts } from '../../trade/choices.ts'
import { BankAccountSelect } from './BankAccountSelect.tsx'
import { createTransfer } from './transfers.ts'

interface TransferDialogProps {
  fromId?: string
  onClose: () => void
}

const fieldOf: Record<string, string> = {
  missing_from: 'from',
  missing_to: 'to',
  same_account: 'to',
  currency_mismatch: 'to',
  unknown_account: 'to',
  missing_date: 'date',
  invalid_date: 'date',
}

/** Moves money between two of the company's accounts: one entry, and a line at either bank. */
export function TransferDialog({ fromId = '', onClose }: TransferDialogProps) {
  const { companyId } = useCompanyContext()
  const banks = bankAccounts.useList(companyId).rows
  const [values, setValues] = useState({
    from_bank_account_id: fromId,
    to_bank_account_id: '',
    transfer_date: localToday() as string | null,
    amount: '',
    reference: '',
    memo: '',
  })
  const set = (change: Partial<typeof values>) => setValues((now) => ({ ...now, ...change }))
  const bankOf = (id: string | null | undefined) => banks.find((bank) => bank.id === id)
  const currency = bankOf(values.from_bank_account_id)?.currency ?? 'USD'
  const to = bankOf(values.to_bank_account_id)
  const isNamed = bankOf(values.from_bank_account_id) && to

  const submit = async () => {
    const issues = validateBankTransfer(values, banks)
    if (issues.length > 0) {
      return Object.fromEntries(
        issues.map(({ code, message }) => [fieldOf[code] ?? 'amount', message]),
      )
    }
    await createTransfer(companyId, { ...values, transfer_date: values.transfer_date! })
  }
  return (
    <FormDialog title="Transfer money" submitLabel="Transfer" onSubmit={submit} onClose={onClose}>
      <Field label="From" name="from">
        <BankAccountSelect
          aria-label="From"
          value={values.from_bank_account_id}
          onValueChange={(id) => set({ from_bank_account_id: id })}
        />
      </Field>
      <Field label="To" name="to">
        <BankAccountSelect
          aria-label="To"
          value={values.to_bank_account_id}
          onValueChange={(id) => set({ to_bank_account_id: id })}
        />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          value={values.amount}
          currency={currency}
          prefix={currency}
          onChange={(amount) => set({ amount })}
        />
      </Field>
      <Field label="Date" name="date">
        <DatePicker
          value={values.transfer_date}
          onValueChange={(transfer_date) => set({ transfer_date })}
        />
      </Field>
      <Field label="Memo" optional>
        <Input value={values.memo} onValueChange={(memo) => set({ memo })} />
      </Field>
      <Field label="Reference" optional>
        <Input value={values.reference} onValueChange={(reference) => set({ reference })} />
      </Field>
      {isNamed && to.currency !== currency && (
        <p className="col-span-2 text-muted-foreground">
          Where money was changed on the way, post each bank’s own line to the clearing account.
          What is left there is the exchange difference.
        </p>
      )}
      {isNamed && to.currency === currency && (
        <ul className="col-span-2 flex flex-col gap-1 rounded-lg border bg-muted/50 px-3 py-2 text-muted-foreground">
          {buildTransferTransactions('', { ...values, memo: values.memo || undefined }).map(
            (line) => (
              <li key={line.txn_type} className="flex items-center gap-2">
                <ArrowRight
                  aria-hidden
                  className={`size-4 shrink-0 ${line.txn_type === 'debit' ? '-rotate-45' : 'rotate-135'}`}
                />
                <span className="font-medium text-foreground">
                  {bankOf(line.bank_account_id)?.account_name}
                </span>
                <span className="truncate">{line.description}</span>
              </li>
            ),
          )}
        </ul>
      )}
    </FormDialog>
  )
}
