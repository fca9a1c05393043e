/*
 * Works out, for a range of sale prices, what the founders would be paid if each offer were
 * closed, and marks the best payout in each row. WithEquity supplies the cap table; FounderPayouts
 * adds each offer to it as a round, takes the resulting payAt function and calls it once per
 * price. All offers are measured at the same prices, so the cells of a row can be compared.
 */
import { useMemo } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { sum } from '#lib/number.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { WithEquity } from '../equity/WithEquity.tsx'
import { rightsOf } from './offers.ts'
import type { TermSheetOffer } from './useOffers.ts'

interface SaleByOfferProps {
  offers: readonly TermSheetOffer[]
}

/** What the founders would get in a sale under each offer: a high valuation with harsh terms may pay less. */
export const SaleByOffer = ({ offers }: SaleByOfferProps) => (
  <Section
    title="What a sale leaves the founders"
    description="Worked out from your cap table, with each offer closed as it stands."
  >
    <WithEquity>{(equity) => <FounderPayouts equity={equity} offers={offers} />}</WithEquity>
  </Section>
)

/** Multiples of the highest valuation after the round. */
const steps = [0.25, 0.5, 1, 2, 4]

function FounderPayouts({ equity, offers }: SaleByOfferProps & { equity: RoundEquity }) {
  const { currency } = useFundraiseState().activeRound
  const { shortMoney, money } = useNotation()
  // Offers of 8M + 2M and 12M + 3M give a top of 15M, and so rows from 3.75M to 60M. Without
  // offers, Math.max returns -Infinity, which the check before the table catches.
  const top = Math.max(...offers.map(({ preMoney, amount }) => preMoney + amount))
  const rows = useMemo(() => {
    // One entry per offer, in the order of offers. The table relies on that order when it pairs a
    // payout with its offer by index.
    const sales = offers.map((offer) => {
      // The offer is put in the shape of a single planned round. A missing pool percentage counts
      // as no expansion.
      const scenario = equity.roundsOf([
        {
          id: offer.id,
          name: offer.firm,
          raiseAmount: offer.amount,
          preMoneyValuation: offer.preMoney,
          optionPoolExpansion: offer.poolPercent ?? 0,
        },
      ])
      // Keeps the function itself, so each round is worked out once and then asked for every
      // price. It is called without its object and so mustn't depend on this. No result leaves
      // undefined, shown as a dash.
      return equity.afterRound(scenario, rightsOf(offer))?.payAt
    })
    return steps.map((step) => {
      const price = Math.round(top * step)
      const paid = sales.map((payAt) => {
        const founders = payAt?.(price)?.payouts.filter(
          ({ type }) => type.toLowerCase() === 'founder',
        )
        // A sale with no founder among its payouts gives an empty list, which is still truthy and
        // gets summed; undefined is left for offers that have no result.
        return founders && sum(founders.map(({ payout }) => payout))
      })
      // A missing amount counts as 0 here, as undefined would turn the maximum into NaN. Equal
      // best amounts are all marked, but a row whose best is 0 has no mark.
      return { price, paid, most: Math.max(...paid.map((amount) => amount ?? 0)) }
    })
  }, [equity, offers, top])
  // Amounts aren't converted, so nothing is drawn when the round and the cap table differ in
  // currency. The negated test also catches NaN. It has to stay below the hooks, which must run in
  // the same order on every render.
  if (currency !== equity.currency || !(top > 0)) return null
  return (
    <div className="relative overflow-x-auto rounded-lg border bg-card">
      <table className="w-full tabular-nums">
        <thead className="text-muted-foreground text-xs">
          <tr className="border-b">
            <th className="px-3 py-2 text-left font-normal">Sold for</th>
            {offers.map(({ id, firm }) => (
              <th key={id} className="max-w-48 truncate px-3 py-2 text-right font-normal">
                {firm}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ price, paid, most }) => (
            <tr key={price} className="border-b last:border-0">
              <th className="px-3 py-2 text-left font-normal">
                {withoutEmptyDecimals(shortMoney(price, currency))}
              </th>
              {paid.map((amount, i) => (
                <td
                  key={offers[i]!.id}
                  title={amount === undefined ? undefined : money(amount, currency)}
                  className={
                    amount === most && most > 0
                      ? 'px-3 py-2 text-right font-semibold text-success'
                      : 'px-3 py-2 text-right'
                  }
                >
                  {amount === undefined ? '—' : withoutEmptyDecimals(shortMoney(amount, currency))}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
