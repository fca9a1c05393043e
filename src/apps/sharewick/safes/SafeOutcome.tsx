import { localToday } from '#lib/day.ts'
import type { InstrumentTerms } from '#lib/equity/instrumentTerms.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useCapTable } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import type { SafeInstrument } from '../records/safes.ts'
import { outcomeOf } from './outcomeOf.ts'

interface SafeOutcomeProps {
  /** The instrument whose terms are edited; none for a new one. */
  safe: SafeInstrument | undefined
  terms: InstrumentTerms
  currency: string | null
}

/** What the terms would give the investor if all SAFEs and notes converted today. */
export function SafeOutcome({ safe, terms, currency }: SafeOutcomeProps) {
  const { format } = useEquity()
  const { formatPercent, formatPrice } = useFigures()
  const { data: capital } = useCapTable()
  if (!capital) return null
  const amount = terms.investment_amount ?? 0
  const outcome = outcomeOf(
    { ...terms, id: safe?.id ?? '', investor_name: '', investment_amount: amount },
    capital,
    localToday(),
  )
  return (
    <p aria-live="polite" className="col-span-2 rounded-md bg-muted px-3 py-2">
      {outcome ? (
        <>
          Today {outcome.amount > amount && 'and with its interest '}it would convert at its cap,{' '}
          {formatPrice(outcome.amount / outcome.shares, currency)} a share, into{' '}
          <strong>{format.formatNumber(outcome.shares)} shares</strong>:{' '}
          {formatPercent(outcome.percentage)} of the company.
        </>
      ) : (
        <span className="text-muted-foreground">
          An amount and a cap show here what it would turn into today.
        </span>
      )}
    </p>
  )
}
