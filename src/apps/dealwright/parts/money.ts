import { useCallback } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { useCrm } from '../records/crm.ts'

/** Writes amounts: a deal's in its own currency, sums in that of the workspace. */
export function useMoney() {
  const { settings } = useCrm()
  const { money } = useNotation()
  return useCallback(
    (value: number, currency: string = settings.currency) =>
      withoutEmptyDecimals(money(value, currency)),
    [settings.currency, money],
  )
}

/** The same with little room: "$1.2M", but "$1,621", of which "$2K" would say too little. */
export function useShortMoney() {
  const { settings } = useCrm()
  const { money, shortMoney } = useNotation()
  return useCallback(
    (value: number, currency: string = settings.currency) =>
      withoutEmptyDecimals(
        value < 100_000 ? money(Math.round(value), currency) : shortMoney(value, currency),
      ),
    [settings.currency, money, shortMoney],
  )
}
