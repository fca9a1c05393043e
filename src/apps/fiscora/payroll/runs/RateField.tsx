import { useQuery } from '@tanstack/react-query'
import { tableQuery } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Day } from '#lib/day.ts'
import { numberText } from '#lib/number.ts'
import { findExchangeRate } from '../../currencies/exchangeRates.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'

/** The company's rate for pay in another currency on a day: null where it has none, undefined until it is read. */
export function useCompanyRate(currency: string, day: Day | null): number | null | undefined {
  const { companyId } = useCompanyContext()
  const { currency: own } = useFinanceFormats()
  return useQuery(
    tableQuery({
      key: ['fiscora-exchange-rate', companyId, currency, day],
      tables: ['ledgra_fx_rates', 'ledgra_companies'],
      enabled: Boolean(companyId && day) && currency !== own,
      read: () => findExchangeRate(companyId!, currency, day!),
    }),
  ).data
}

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
