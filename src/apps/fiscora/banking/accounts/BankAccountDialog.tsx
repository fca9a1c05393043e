import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { validateBankAccount } from '#lib/banking/bankAccounts.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { type BankAccount, useBankAccounts } from './useBankAccounts.ts'

interface BankAccountDialogProps {
  account?: BankAccount
  onAdded?: (account: Row<'ledgra_bank_accounts'>) => void
  onClose: () => void
}

/** A card is owed, and charts from elsewhere may not say what kind of asset an account is. */
const isMoney = ({ account_type, sub_type }: { account_type: string; sub_type: string | null }) =>
  ['bank', 'cash', 'credit_card'].includes(sub_type ?? '') ||
  (account_type === 'asset' && !sub_type)

/** The first free code after those of the banks that stand in the chart already. */
function nextBankCode(chart: readonly { code: string | null; sub_type: string | null }[]) {
  const codes = new Set(chart.map(({ code }) => code))
  const banks = chart.filter(
    ({ code, sub_type }) => sub_type === 'bank' && /^\d+$/.test(code ?? ''),
  )
  if (banks.length === 0) return null
  let next = Math.max(...banks.map(({ code }) => Number(code)))
  do next += 1
  while (codes.has(String(next)))
  return String(next)
}

export function BankAccountDialog({ account, onAdded, onClose }: BankAccountDialogProps) {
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

  const free = chart.filter((each) => each.is_active && isMoney(each) && !taken.has(each.id))
  const [wantsNew, setWantsNew] = useState<boolean>()
  const isNew = !account && (wantsNew ?? (chart.length > 0 && free.length === 0))

  const submit = async () => {
    const account_id = isNew ? 'new' : values.account_id
    const issues = validateBankAccount({ ...values, account_id }, bankAccounts, account?.id)
    if (issues.length > 0) {
      return formErrors(issues)
    }
    const last = values.account_number.replace(/\D/g, '').slice(-4)
    const isSameNumber = values.account_number === (account?.account_number ?? '')
    const input = {
      ...values,
      // Another number ends with other figures, and cheques show them.
      account_number_masked:
        (isSameNumber && values.account_number_masked) || (last.length > 1 ? `•••• ${last}` : ''),
    }
    if (account) return void (await updateBankAccount(account.id, input))
    if (isNew) {
      const ledger = await accounts.add({
        company_id: companyId!,
        name: values.account_name.trim(),
        code: nextBankCode(chart),
        account_type: 'asset',
        sub_type: 'bank',
        position: chart.length,
      })
      input.account_id = ledger.id
      // Should the next step fail, trying again takes this one.
      set({ account_id: ledger.id })
      setWantsNew(false)
    }
    const added = await createBankAccount(input)
    onAdded?.(added)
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
      <div className="flex flex-col gap-2">
        {isNew ? (
          <Field
            label="Ledger account"
            name="account_id"
            help="It is added to the chart of accounts."
          >
            <Input value={values.account_name || 'Named after the bank account'} disabled />
          </Field>
        ) : (
          <Field
            label="Ledger account"
            name="account_id"
            help="Where its money stands in the books. Each bank account has its own."
          >
            <AccountPicker
              aria-label="Ledger account"
              accounts={
                account
                  ? [
                      ...free,
                      ...chart.filter(
                        ({ id }) =>
                          id === account.account_id && !free.some((each) => each.id === id),
                      ),
                    ]
                  : free
              }
              value={values.account_id}
              onValueChange={(account_id) => set({ account_id })}
            />
          </Field>
        )}
        {!account && (
          <Checkbox label="Open a new one for it" checked={isNew} onCheckedChange={setWantsNew} />
        )}
      </div>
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
            currency={values.currency}
            allowNegative
            prefix={values.currency}
            onChange={(balance) => set({ balance })}
          />
        </Field>
      )}
    </FormDialog>
  )
}
