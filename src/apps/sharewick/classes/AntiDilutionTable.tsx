import { TrendingDown } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import {
  antiDilutionType,
  computeAntiDilution,
  type NewRoundTerms,
} from '#lib/equity/antiDilution.ts'
import type { ShareClass } from '#lib/equity/records.ts'
import { writeNumber } from '#lib/numericText.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { protectionText } from './classWords.ts'

interface AntiDilutionTableProps extends NewRoundTerms {
  shareClasses: readonly ShareClass[]
  title?: string
  className?: string
}

const headClass = 'px-3 py-2 font-medium text-2xs text-muted-foreground uppercase tracking-wide'

/** What a cheaper round does to the conversion prices of protected classes, as its terms are typed. */
export function AntiDilutionTable({
  shareClasses,
  newRoundPrice,
  newRoundShares,
  outstandingSharesBroad,
  outstandingSharesNarrow,
  title = 'Anti-dilution adjustments',
  className,
}: AntiDilutionTableProps) {
  const { settings, format } = useEquity()
  const { formatRoundPrice } = useFigures()
  const exactly = (value: number) => writeNumber(value.toFixed(4), settings.locale)
  const adjustments = useMemo(
    () =>
      shareClasses
        .filter((shareClass) => antiDilutionType(shareClass.anti_dilution) !== 'none')
        .map((shareClass) =>
          computeAntiDilution(shareClass, {
            newRoundPrice,
            newRoundShares,
            outstandingSharesBroad,
            outstandingSharesNarrow,
          }),
        ),
    [shareClasses, newRoundPrice, newRoundShares, outstandingSharesBroad, outstandingSharesNarrow],
  )
  if (adjustments.length === 0) return null

  const triggered = adjustments.filter((adjustment) => adjustment.triggered).length

  return (
    <section className={cn('overflow-clip rounded-lg border bg-card', className)}>
      <header className="flex items-center justify-between gap-3 px-3 py-2">
        <h3 className="font-medium">{title}</h3>
        {triggered > 0 ? (
          <Badge tone="warning">{plural(triggered, 'class', 'classes')} triggered</Badge>
        ) : (
          <Badge>No adjustments triggered</Badge>
        )}
      </header>
      <div className="overflow-x-auto border-y">
        <table className="w-full whitespace-nowrap tabular-nums">
          <thead className="bg-muted">
            <tr>
              <th className={cn(headClass, 'text-left')}>Class</th>
              <th className={cn(headClass, 'text-left')}>Protection</th>
              <th className={cn(headClass, 'text-right')}>Old CP</th>
              <th className={cn(headClass, 'text-right')}>New CP</th>
              <th className={cn(headClass, 'text-right')}>Ratio</th>
              <th className={cn(headClass, 'text-right')}>New common-eq.</th>
            </tr>
          </thead>
          <tbody className="divide-y [&_td]:px-3 [&_td]:py-2">
            {adjustments.map((adjustment) => (
              <tr key={adjustment.classId} title={adjustment.reason}>
                <td className="font-medium">{adjustment.className}</td>
                <td>{protectionText(adjustment.type)}</td>
                <td className="text-right">{formatRoundPrice(adjustment.oldConversionPrice)}</td>
                <td
                  className={cn('text-right', adjustment.triggered && 'font-semibold text-warning')}
                >
                  {adjustment.triggered && (
                    <TrendingDown aria-label="Lowered" className="mr-1 inline size-3.5" />
                  )}
                  {formatRoundPrice(adjustment.newConversionPrice)}
                </td>
                <td className="text-right">{exactly(adjustment.conversionRatio)}×</td>
                <td className="text-right">
                  {format.formatNumber(Math.round(adjustment.newCommonEquivalentShares))}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="px-3 py-2 text-muted-foreground text-xs">
        Conversion-price changes are computed live but not committed until you close the round.
      </p>
    </section>
  )
}
