import { useState } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import type { NewVendorCredit } from './vendorCredits.ts'

interface NewVendorCreditDialogProps {
  onCreate: (credit: NewVendorCredit) => Promise<unknown>
  onClose: () => void
}

export function NewVendorCreditDialog({ onCreate, onClose }: NewVendorCreditDialogProps) {
  const formats = useFinanceFormats()
  const [vendor, setVendor] = useState<string | null>(null)
  const [amount, setAmount] = useState('')
  const [currency, setCurrency] = useState(formats.currency)
  const [rate, setRate] = useState('')
  const [day, setDay] = useState<string | null>(localToday())
  const [reason, setReason] = useState('')
  const isForeign = currency !== formats.currency
  const changeCurrency = (next: string) => {
    // A rate is that of its currency alone.
    if (next !== currency) setRate('')
    setCurrency(next)
  }
  return (
    <FormDialog
      title="New Vendor Credit"
      submitLabel="Create"
      canSubmit={amount !== ''}
      onSubmit={async () =>
        void (await onCreate({
          contact_id: vendor,
          amount,
          currency,
          issue_date: day ?? localToday(),
          reason: reason.trim(),
          ...(isForeign && toNumber(rate) > 0 && { exchange_rate: toNumber(rate) }),
        }))
      }
      onClose={onClose}
    >
      <Field label="Vendor" className="col-span-2">
        <ContactPicker
          kind="vendor"
          value={vendor}
          onValueChange={(contact) => {
            setVendor(contact?.id ?? null)
            if (contact?.currency) changeCurrency(contact.currency)
          }}
        />
      </Field>
      <Field label="Amount">
        <NumericInput value={amount} currency={currency} onChange={setAmount} />
      </Field>
      <Field label="Currency">
        <CurrencyPicker
          variant="adornment"
          value={currency}
          onChange={changeCurrency}
          className="h-8 w-full border border-input bg-field font-normal"
        />
      </Field>
      <Field label="Issue Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      {isForeign && (
        <Field label={`${currency} for one ${formats.currency}`}>
          <NumericInput value={rate} step="0.0001" noFormat onChange={setRate} />
        </Field>
      )}
      <Field label="Reason" optional className="col-span-2">
        <Textarea rows={2} value={reason} onChange={({ target }) => setReason(target.value)} />
      </Field>
    </FormDialog>
  )
}
