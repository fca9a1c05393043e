import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Day } from '#lib/day.ts'
import { numberText } from '#lib/number.ts'
import { useCompanyRate } from '../../currencies/useCompanyRate.ts'
import { useFinanceFormats } from '../../frame/formats.ts'

interface RateFieldProps {
  currency: string
  day: Day | null
  value: string
  onChange: (text: string) => void
  /** What counts before the company's rate, such as the one a pay run was approved at. */
  known?: number | null
  /** Whether nothing goes on without a rate. */
  required?: boolean
  className?: string
}

/** At which rate pay in another currency is booked. The company's counts until another is typed. */
export function RateField({
  currency,
  day,
  value,
  onChange,
  known,
  required = false,
  className,
}: RateFieldProps) {
  const { currency: own } = useFinanceFormats()
  const companyRate = useCompanyRate(currency, day)
  const usual = companyRate === null ? (known ?? null) : companyRate
  const isMissing = usual === null
  return (
    <Field
      label={`${currency} for one ${own}`}
      name="rate"
      optional={!(required && isMissing)}
      help={
        isMissing
          ? `The company has no rate for this day yet.${required ? '' : ' It is needed to approve.'}`
          : 'Empty takes the company’s rate.'
      }
      className={className}
    >
      <NumericInput
        value={value}
        step="0.0001"
        noFormat
        required={required && isMissing}
        placeholder={numberText(usual)}
        onChange={onChange}
      />
    </Field>
  )
}
