import { useState } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { validateBankAccount } from '#lib/banking/bankAccounts.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { type BankAccount, useBankAccounts } from './useBankAccounts.ts'

interface BankAccountDialogProps {
  account?: BankAccount
  onClose: () => void
}

/** Money at a bank is an asset, and a card or an overdraft is owed. */
const isMoney = ({ account_type, sub_type }: { account_type: string; sub_type: string | null }) =>
  sub_type === 'bank' ||
  sub_type === 'cash' ||
  sub_type === 'credit_card' ||
  account_type === 'asset'

export function BankAccountDialog({ account, onClose }: BankAccountDialogProps) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const { bankAccounts, createBankAccount, updateBankAccount } = useBankAccounts()
  const chart = accounts.useList(companyId).rows
  const [values, setValues] = useState({
    account_name: account?.account_name ?? '',
    account_id: account?.account_id ?? (null as string | null),
    currency: account?.currency ?? formats.currency,
    institution_name: account?.institution_name ?? '',
    account_number: account?.account_number ?? '',
    account_number_masked: account?.account_number_masked ?? '',
    iban: account?.iban ?? '',
    bic: account?.bic ?? '',
    routing_number: account?.routing_number ?? '',
    balance: '',
  })
  const set = (change: Partial<typeof values>) => setValues((now) => ({ ...now, ...change }))
  const taken = new Set(
    bankAccounts.filter(({ id }) => id !== account?.id).map(({ account_id }) => account_id),
  )

  const submit = async () => {
    const issues = validateBankAccount(values, bankAccounts, account?.id)
    if (issues.length > 0) {
      return Object.fromEntries(issues.map(({ field, message }) => [field, message]))
    }
    const last = values.account_number.replace(/\D/g, '').slice(-4)
    const input = {
      ...values,
      account_number_masked:
        values.account_number_masked || (last.length > 1 ? `•••• ${last}` : ''),
    }
    await (account ? updateBankAccount(account.id, input) : createBankAccount(input))
  }
  const text = (key: 'institution_name' | 'account_number' | 'iban' | 'bic' | 'routing_number') => (
    <Input value={values[key]} onValueChange={(value) => set({ [key]: value })} />
  )
  return (
    <FormDialog
      title={account ? 'Edit bank account' : 'New bank account'}
      submitLabel={account ? 'Save' : 'Add account'}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Name" name="account_name">
        <Input
          value={values.account_name}
          placeholder="e.g. Operating account"
          onValueChange={(account_name) => set({ account_name })}
        />
      </Field>
      <Field label="Bank" optional>
        {text('institution_name')}
      </Field>
      <Field
        label="Ledger account"
        name="account_id"
        help="Where its money stands in the books. Each bank account has its own."
      >
        <AccountPicker
          key={String(chart.length > 0)}
          aria-label="Ledger account"
          accounts={chart.filter((each) => each.is_active && isMoney(each) && !taken.has(each.id))}
          value={values.account_id}
          onValueChange={(account_id) => chart.length > 0 && set({ account_id })}
        />
      </Field>
      <Field label="Currency" name="currency">
        <CurrencyPicker
          variant="adornment"
          value={values.currency}
          onChange={(currency) => set({ currency })}
          className="h-8 w-full border border-input bg-field font-normal"
        />
      </Field>
      <Field label="Account number" optional name="account_number_masked">
        {text('account_number')}
      </Field>
      <Field label="Routing number" optional>
        {text('routing_number')}
      </Field>
      <Field label="IBAN" optional>
        {text('iban')}
      </Field>
      <Field label="BIC" optional>
        {text('bic')}
      </Field>
      {!account && (
        <Field
          label="Opening balance"
          optional
          name="balance"
          help="What it held before the first line that you bring in."
          className="col-span-2"
        >
          <NumericInput
            value={values.balance}
            step="0.01"
            allowNegative
            prefix={values.currency}
            onChange={(balance) => set({ balance })}
          />
        </Field>
      )}
    </FormDialog>
  )
}
