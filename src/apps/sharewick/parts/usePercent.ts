import { useMemo } from 'react'
import { useEquity } from '../frame/EquityProvider.tsx'

/** Writes a percentage with two decimals; a part too small for them still shows that it is there. */
export function usePercent(): (percentage: number) => string {
  const { locale } = useEquity().settings
  return useMemo(() => {
    const { format } = new Intl.NumberFormat(locale, {
      minimumFractionDigits: 2,
      maximumFractionDigits: 2,
    })
    return (percentage) =>
      percentage > 0 && percentage < 0.005 ? `<${format(0.01)}%` : `${format(percentage)}%`
  }, [locale])
}
