import type { ComponentProps } from 'react'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import { useEquity } from '../frame/EquityProvider.tsx'

/** An amount or a price in the company's currency. */
export function MoneyInput(props: Omit<ComponentProps<typeof NumericInput>, 'prefix' | 'step'>) {
  const { settings } = useEquity()
  return <NumericInput step="any" prefix={currencySymbolFor(settings.currency)} {...props} />
}
