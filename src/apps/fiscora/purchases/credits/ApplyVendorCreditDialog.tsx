import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { bookedDigits } from '#lib/currency.ts'
import type { Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { dayOfUse } from '../../sales/credits/credits.ts'
import { openBillsOf, type VendorCredit } from './vendorCredits.ts'

interface ApplyVendorCreditDialogProps {
  credit: VendorCredit
  onApply: (use: { bill_id: string; amount: number; date: Day }) => Promise<unknown>
  onClose: () => void
}

export function ApplyVendorCreditDialog({
  credit,
  onApply,
  onClose,
}: ApplyVendorCreditDialogProps) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const { data = [] } = useQuery(openBillsOf(companyId, credit.contact_id))
  // A credit is worth what it says in its own currency alone.
  const bills = data.filter(({ currency }) => currency === credit.currency)
  const [chosen, setChosen] = useState<string>()
  const [typed, setTyped] = useState<string>()
  const bill = bills.find(({ id }) => id === chosen) ?? bills[0]
  const [day, setDay] = useState<Day | null>()
  const date = day === undefined ? dayOfUse(credit, bill) : day
  const remaining = credit.amount_remaining ?? 0
  const amount =
    typed ?? Math.min(remaining, bill?.amount_due ?? 0).toFixed(bookedDigits(credit.currency))
  return (
    <FormDialog
      title="Apply Credit to Bill"
      description={`Available: ${money(remaining, credit.currency)}`}
      submitLabel="Apply"
      size="sm"
      canSubmit={bill !== undefined && amount !== '' && date !== null}
      onSubmit={async () =>
        void (await onApply({ bill_id: bill!.id, amount: toNumber(amount), date: date! }))
      }
      onClose={onClose}
    >
      <Field label="Bill">
        <Select
          value={bill?.id ?? null}
          disabled={bills.length === 0}
          placeholder="No open bills of this vendor"
          options={bills.map(({ id, bill_number, amount_due, currency }) => ({
            value: id,
            label: `${bill_number} — ${money(amount_due ?? 0, currency)} due`,
          }))}
          onValueChange={setChosen}
        />
      </Field>
      <Field label="Amount to Apply">
        <NumericInput
          value={amount}
          currency={credit.currency}
          prefix={credit.currency}
          onChange={setTyped}
        />
      </Field>
      <Field label="Date">
        <DatePicker value={date} onValueChange={setDay} />
      </Field>
    </FormDialog>
  )
}
