import { useCallback } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { formatCurrencyValue, shortCurrencyValue, withoutEmptyDecimals } from '#lib/money.ts'
import { useCrm } from '../records/crm.ts'

/** Writes amounts: a deal's in its own currency, sums in that of the workspace. */
export function useMoney() {
  const { settings } = useCrm()
  const { locale } = useNotation()
  return useCallback(
    (value: number, currency: string = settings.currency) =>
      withoutEmptyDecimals(formatCurrencyValue(value, currency, { locale })),
    [settings.currency, locale],
  )
}

/** The same with little room: "$1.2M", but "$1,621", of which "$2K" would say too little. */
export function useShortMoney() {
  const { settings } = useCrm()
  const { locale } = useNotation()
  return useCallback(
    (value: number, currency: string = settings.currency) =>
      withoutEmptyDecimals(
        value < 100_000
          ? formatCurrencyValue(Math.round(value), currency, { locale })
          : shortCurrencyValue(value, currency, { locale }),
      ),
    [settings.currency, locale],
  )
}
