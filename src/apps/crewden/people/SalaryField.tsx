/*
 * Joins an amount and its currency in one input, with a line of help below. It keeps no state:
 * both values come from the dialog around it and go back through `onAmount` and `onCurrency`. A
 * gap in payroll takes the place of the estimate, so the two don't show together.
 */
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeMoney } from '#core/ui/notation.ts'
import { estimatePay } from '#lib/people/payEstimate.ts'
import type { Person } from '../records/people.ts'
import { usePayrollGap } from './payrollGap.ts'

interface SalaryFieldProps {
  label: string
  person?: Pick<Person, 'pay_country'>
  amount: string
  currency: string
  onAmount: (amount: string) => void
  onCurrency: (currency: string) => void
  required?: boolean
}

/** What somebody earns a month, and in which money. */
export function SalaryField(field: SalaryFieldProps) {
  const { label, person, amount, currency, onAmount, onCurrency, required } = field
  const gap = usePayrollGap(person)
  // An empty text gives 0 and an unreadable one `NaN`; neither is above 0, so this is `false` and
  // not a sentence.
  const estimate =
    Number(amount) > 0 &&
    `Roughly ${writeMoney(estimatePay(Number(amount)).net, currency)} after 15 % of tax.`
  return (
    <Field
      label={label}
      optional={!required}
      help={gap ? `Payroll can’t work out taxes in ${gap}: no pay run will have them.` : estimate}
    >
      <NumericInput
        required={required}
        currency={currency}
        suffix={<CurrencyPicker variant="adornment" value={currency} onChange={onCurrency} />}
        value={amount}
        onChange={onAmount}
      />
    </Field>
  )
}
