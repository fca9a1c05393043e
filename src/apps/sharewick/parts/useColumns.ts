import { useMemo } from 'react'
import { figureColumns, textColumns } from '#core/ui/columns.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from './useFigures.ts'

/** Columns for what most tables hold, written as the region writes it. */
export function useColumns() {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  return useMemo(
    () => ({
      count: figureColumns((figure) => format.formatNumber(figure)),
      money: figureColumns((figure) => format.formatCurrency(figure)),
      price: figureColumns((figure) => formatPrice(figure)),
      day: textColumns(format.formatDate),
    }),
    [format, formatPrice],
  )
}
