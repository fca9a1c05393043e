import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { useFormValues } from '#core/ui/useFormValues.ts'
import { amountInWords } from '#lib/banking/amountInWords.ts'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { bankAccounts, contacts } from '../../trade/choices.ts'
import { BankAccountSelect } from '../accounts/BankAccountSelect.tsx'
import { nextChequeNumber, useCheques } from './cheques.ts'

/** A cheque to be printed later. */
export function ChequeDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { cheques, create } = useCheques()
  const banks = bankAccounts.useList(companyId).rows
  const people = contacts.useList(companyId).rows
  const { currency: home } = useFinanceFormats()
  const open = banks.filter(({ is_active }) => is_active)
  // The account of the last cheque, else one in the company's own money.
  const first =
    open.find(({ id }) => id === cheques[0]?.bank_account_id)?.id ??
    (open.find(({ currency }) => currency === home) ?? open[0])?.id ??
    ''
  const [values, set] = useFormValues({
    payee: '',
    contact_id: null as string | null,
    bank_account_id: first,
    cheque_number: nextChequeNumber(cheques, first),
    cheque_date: localToday() as string | null,
    amount: '',
    memo: '',
  })
  const currency = banks.find(({ id }) => id === values.bank_account_id)?.currency ?? 'USD'
  const amount = toNumber(values.amount)
  const submit = async () => {
    if (!values.payee.trim()) return { payee: 'Whom is it for?' }
    if (!values.bank_account_id) return { bank: 'Choose the account that it is drawn on.' }
    if (!values.cheque_date) return { date: 'Choose a date.' }
    if (!(amount > 0)) return { amount: 'Enter an amount above zero.' }
    await create({
      ...values,
      payee: values.payee.trim(),
      cheque_date: values.cheque_date,
      cheque_number: values.cheque_number.trim() || null,
      memo: values.memo.trim() || null,
      amount,
    })
  }
  return (
    <FormDialog
      title="Write a cheque"
      submitLabel="Save cheque"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Pay to" name="payee" className="col-span-2">
        <SuggestInput
          placeholder="Name of the payee"
          value={values.payee}
          onValueChange={(payee) => set({ payee, contact_id: null })}
          onPick={(id) =>
            set({ contact_id: id, payee: people.find((contact) => contact.id === id)?.name ?? '' })
          }
          suggestions={people
            .filter(({ is_active }) => is_active)
            .map(({ id, name, email }) => ({ id, text: name, detail: email }))}
        />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          value={values.amount}
          currency={currency}
          prefix={currency}
          onChange={(text) => set({ amount: text })}
        />
      </Field>
      <Field label="Date" name="date">
        <DatePicker
          value={values.cheque_date}
          onValueChange={(cheque_date) => set({ cheque_date })}
        />
      </Field>
      <Field label="Drawn on" name="bank">
        <BankAccountSelect
          value={values.bank_account_id}
          onValueChange={(id) =>
            set({ bank_account_id: id, cheque_number: nextChequeNumber(cheques, id) })
          }
        />
      </Field>
      <Field label="Cheque number" optional>
        <Input
          value={values.cheque_number}
          onValueChange={(cheque_number) => set({ cheque_number })}
        />
      </Field>
      <Field label="Memo" optional className="col-span-2">
        <Input value={values.memo} onValueChange={(memo) => set({ memo })} />
      </Field>
      {amount > 0 && (
        <p className="col-span-2 text-muted-foreground">
          {amountInWords(amount, currency)} {currency}
        </p>
      )}
    </FormDialog>
  )
}
