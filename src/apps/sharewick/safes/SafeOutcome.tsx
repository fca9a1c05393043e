import { cn } from '#core/ui/cn.ts'
import { noteConversionAmount } from '#lib/equity/noteInterest.ts'
import { previewSafeConversion } from '#lib/equity/previewSafeConversion.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { todayIsoDate } from '../frame/format/useRegionFormatters.ts'
import { useCapTable } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import type { buildSafeRecord } from './safeForm.ts'
import { priceSources } from './safeWords.ts'

interface SafeOutcomeProps {
  record: ReturnType<typeof buildSafeRecord>
  className?: string
}

/** What the terms would give the investor if this one instrument converted today. */
export function SafeOutcome({ record, className }: SafeOutcomeProps) {
  const { format } = useEquity()
  const { formatPercent, formatPrice } = useFigures()
  const { data: capital } = useCapTable()
  if (!capital) return null
  const amount = noteConversionAmount({ id: '', ...record }, todayIsoDate())
  const outcome = previewSafeConversion(
    { ...record, investment_amount: amount },
    capital.table.fullyDilutedShares,
  )
  return (
    <p aria-live="polite" className={cn('rounded-md bg-muted px-3 py-2', className)}>
      {outcome?.shares && outcome.priceSource ? (
        <>
          Today it would convert at {priceSources[outcome.priceSource]},{' '}
          {formatPrice(outcome.effectivePrice ?? 0)} a share, into{' '}
          <strong>{format.formatNumber(outcome.shares)} shares</strong>:{' '}
          {formatPercent(outcome.investorOwnershipBySharesPct ?? 0)} of the company.
        </>
      ) : (
        <span className="text-muted-foreground">
          An amount and a cap show here what it would turn into today.
        </span>
      )}
    </p>
  )
}
