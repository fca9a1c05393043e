import type { ComponentProps } from 'react'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import { useEquity } from '../frame/EquityProvider.tsx'

interface MoneyInputProps extends Omit<ComponentProps<typeof NumericInput>, 'prefix' | 'step'> {
  /** The company's unless the record has another. */
  currency?: string
  /** A price for one share, which may be less than the smallest coin. */
  perShare?: boolean
}

/** An amount or a price. */
export function MoneyInput({ currency, perShare = false, ...props }: MoneyInputProps) {
  const { settings } = useEquity()
  const code = currency ?? settings.currency
  return (
    <NumericInput
      step="any"
      currency={perShare ? undefined : code}
      prefix={currencySymbolFor(code)}
      {...props}
    />
  )
}
