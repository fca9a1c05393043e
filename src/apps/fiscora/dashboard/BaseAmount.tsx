import { useFinanceFormats } from '../frame/formats.ts'
import type { ByCurrency } from './useDashboardSummaries.ts'

interface BaseAmountProps {
  amount: number | undefined
  baseCurrency: string
  /** What it was converted from. */
  totals?: ByCurrency
}

/** A total in the company's currency. One that holds other currencies says so, and from what it was made. */
export function BaseAmount({ amount = 0, baseCurrency, totals = {} }: BaseAmountProps) {
  const { money } = useFinanceFormats()
  const base = baseCurrency.toUpperCase()
  const currencies = Object.entries(totals).sort(([, a], [, b]) => b - a)
  const isConverted =
    currencies.length > 1 || currencies.some(([currency]) => currency.toUpperCase() !== base)
  if (!isConverted) return money(amount, baseCurrency)
  const lines = currencies.map(([currency, total]) => `  ${money(total, currency)}`)
  return (
    <span title={[`Converted to ${base}.`, 'Original totals:', ...lines].join('\n')}>
      {money(amount, baseCurrency)} <span className="text-muted-foreground">≈</span>
    </span>
  )
}
