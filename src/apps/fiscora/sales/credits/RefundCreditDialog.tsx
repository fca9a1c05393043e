import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { bookedDigits, smallestAmount } from '#lib/currency.ts'
import { type Day, localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { PayFromSelect, usePayingBanks, usualBank } from '../../trade/PayFromSelect.tsx'
import { type RefundedCredit, refundCredit } from './credits.ts'

interface RefundCreditDialogProps {
  credit: RefundedCredit
  onClose: () => void
}

/** Pays a credit back from a bank account, or takes what a vendor pays back. */
export function RefundCreditDialog({ credit, onClose }: RefundCreditDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const isVendor = credit.kind === 'vendor_credit'
  const digits = bookedDigits(credit.currency)
  const banks = usePayingBanks(companyId)
  const [chosen, setChosen] = useState<string>()
  const [amount, setAmount] = useState(credit.amount_remaining.toFixed(digits))
  const [reference, setReference] = useState('')
  const bank = chosen ?? usualBank(banks, credit.currency)?.id
  const value = toNumber(amount)
  const [date, setDate] = useState<Day | null>(localToday())
  const isTooMuch = value > credit.amount_remaining + smallestAmount(credit.currency)
  const refund = async () => {
    await refundCredit(credit, {
      bank_account_id: bank!,
      amount: value,
      date: date!,
      ...(reference.trim() && { reference: reference.trim() }),
    })
  }
  return (
    <FormDialog
      title={isVendor ? 'The vendor paid it back' : 'Refund credit to bank'}
      description={`Available: ${money(credit.amount_remaining, credit.currency)}`}
      submitLabel={isVendor ? 'Record' : 'Refund'}
      size="sm"
      canSubmit={Boolean(bank && date) && value > 0 && !isTooMuch}
      onSubmit={refund}
      onClose={onClose}
    >
      {/* Anew with its accounts: filled in later, the usual one would count as the user's choice. */}
      <Field key={banks.length} label="Bank account">
        <PayFromSelect banks={banks} value={bank} onValueChange={setChosen} />
      </Field>
      <Field
        label="Refund amount"
        error={isTooMuch ? 'Amount exceeds available credit.' : undefined}
      >
        <NumericInput
          value={amount}
          currency={credit.currency}
          prefix={credit.currency}
          onChange={setAmount}
        />
      </Field>
      <Field label={isVendor ? 'Received on' : 'Paid on'}>
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="Reference" optional>
        <Input value={reference} placeholder="Check #, ACH ref…" onValueChange={setReference} />
      </Field>
    </FormDialog>
  )
}
