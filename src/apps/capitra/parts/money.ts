import { useMemo } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** Writes amounts in the round's currency, as the workspace writes figures. */
export function useMoney() {
  const { currency } = useFundraiseState().activeRound
  const { money, shortMoney } = useNotation()
  return useMemo(
    () => ({
      currency,
      /** The whole amount: "$1,250,000". */
      money: (amount: number) => withoutEmptyDecimals(money(amount, currency)),
      /** With little room: "$1.3M". */
      short: (amount: number) => withoutEmptyDecimals(shortMoney(amount, currency)),
    }),
    [currency, money, shortMoney],
  )
}
