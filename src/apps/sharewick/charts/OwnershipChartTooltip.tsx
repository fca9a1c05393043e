import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { Slice } from './slices.ts'

interface OwnershipChartTooltipProps {
  slice: Slice
  /** What is counted. */
  unit: 'shares' | 'securities'
}

export function OwnershipChartTooltip({ slice, unit }: OwnershipChartTooltipProps) {
  const { format } = useEquity()
  const { formatPercent } = useFigures()
  return (
    <>
      <p className="font-semibold">{slice.name}</p>
      <p className="tabular-nums">
        {format.formatNumber(slice.securities)} {unit} · {formatPercent(slice.percentage)}
      </p>
    </>
  )
}
