import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { typedNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { PayFromSelect, usualBank } from '../../trade/PayFromSelect.tsx'
import { movePayRun, type WholePayRun } from './payRuns.ts'
import { RateField } from './RateField.tsx'

interface PayDialogProps {
  run: WholePayRun
  banks: readonly Row<'ledgra_bank_accounts'>[]
  onClose: () => void
}

/** From which account a pay run was paid, and when. */
export function PayDialog({ run, banks, onClose }: PayDialogProps) {
  const { money, currency } = useFinanceFormats()
  const [chosen, setChosen] = useState<string>()
  const [day, setDay] = useState<string | null>(run.payment_date)
  const [rate, setRate] = useState('')
  const bank = chosen ?? usualBank(banks, run.currency)?.id

  const pay = async () => {
    if (!bank) return { bank: 'Add a bank account first.' }
    if (!day) return { day: 'Enter the day on which it was paid.' }
    const exchangeRate = typedNumber(rate)
    await movePayRun(
      run,
      'paid',
      {
        net_total: run.net_total,
        bank_account_id: bank,
        date: day,
        ...(exchangeRate && { exchange_rate: exchangeRate }),
      },
      'Pay run paid',
    )
  }
  return (
    <FormDialog
      title={`Pay ${money(run.net_total, run.currency)}`}
      description="Books the payment. The bank is told with the bank file."
      submitLabel="Pay"
      size="sm"
      onSubmit={pay}
      onClose={onClose}
    >
      <Field label="Pay from" name="bank">
        <PayFromSelect banks={banks} value={bank} onValueChange={setChosen} />
      </Field>
      <Field label="Paid on" name="day">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      {run.currency !== currency && (
        <RateField
          currency={run.currency}
          day={day}
          value={rate}
          onChange={setRate}
          known={run.exchange_rate}
        />
      )}
    </FormDialog>
  )
}
