import { useMemo } from 'react'
import { currencyDigits, currencySymbolFor } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { findWaterfallBreakpoints } from '#lib/equity/waterfall/breakpoints.ts'
import { holderLines } from '#lib/equity/waterfall/holderLines.ts'
import { prepareSale, saleStages } from '#lib/equity/waterfall/sale.ts'
import { toWaterfallClass } from '#lib/equity/waterfall/waterfall.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import { expensesOf, type WaterfallPrefs } from './waterfallPrefs.ts'

/** Far beyond any sale that a company would look at; estimates above it say nothing. */
const farthestEstimate = 500_000_000

/**
 * What a sale pays. Moving the price only pays out anew; the breakpoints and the curve follow the
 * classes, holders and deductions alone.
 */
export function useWaterfall(
  capital: Capital,
  assumedClasses: readonly ShareClass[],
  prefs: WaterfallPrefs,
) {
  const { settings } = useEquity()
  const { currency, locale, waterfall } = settings
  const symbol = currencySymbolFor(currency)
  const digits = currencyDigits(currency)
  const [exitValue, compareExit] = [toNumber(prefs.exitValue), toNumber(prefs.compareExit)]
  const { bankerFee, escrowHoldback, carveOutPct, escrowAmount } = prefs

  const holders = useMemo(() => holderLines(capital, localToday()), [capital])
  const classes = useMemo(() => {
    const held = new Set(holders.map(({ shareClassId }) => shareClassId))
    return assumedClasses
      .filter(
        ({ id, class_type, archived_at }) =>
          held.has(id) || (class_type !== 'option_pool' && !archived_at),
      )
      .map(toWaterfallClass)
  }, [assumedClasses, holders])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the deductions stay the same while the price moves.
  const expenses = useMemo(
    () => expensesOf(prefs),
    [bankerFee, escrowHoldback, carveOutPct, escrowAmount],
  )

  const stages = useMemo(() => saleStages(capital, classes, localToday()), [capital, classes])

  const prepared = useMemo(() => {
    const most = Math.max(farthestEstimate, waterfall.defaultMaxExit)
    const sale = prepareSale(stages, expenses, digits)
    return {
      ...sale,
      breakpoints: sale.breakpoints(symbol, locale),
      estimates: findWaterfallBreakpoints(classes, holders, expenses, most, symbol, locale),
    }
  }, [stages, classes, holders, expenses, digits, symbol, locale, waterfall.defaultMaxExit])

  const { payAt } = prepared
  const result = useMemo(() => payAt(exitValue), [payAt, exitValue])
  const compared = useMemo(
    () => (prefs.compareMode ? payAt(compareExit) : undefined),
    [payAt, prefs.compareMode, compareExit],
  )
  return { expenses, symbol, digits, result, compared, ...prepared }
}

export type Waterfall = ReturnType<typeof useWaterfall>
