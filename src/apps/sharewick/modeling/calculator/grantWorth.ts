import type { Day } from '#lib/day.ts'
import type { SafeInstrument } from '#lib/equity/records.ts'
import type { HeldRecords } from '#lib/equity/waterfall/holderLines.ts'
import { prepareSale, saleStages } from '#lib/equity/waterfall/sale.ts'
import { toWaterfallClass } from '#lib/equity/waterfall/waterfall.ts'

interface SupposedGrant {
  shares: number
  strikePrice: number
  /** What later investors will own by the time of the sale. */
  dilutionPct: number
}

const id = 'supposed-grant'

/** What a grant that doesn't exist yet would bring in a sale, beside all who take part in one today. */
export function prepareGrantWorth(
  capital: HeldRecords & { safes: readonly SafeInstrument[] },
  { shares, strikePrice, dilutionPct }: SupposedGrant,
  today: Day,
  digits = 2,
): (exitValue: number) => number {
  const grant = {
    id,
    // Its holder is nobody on the cap table, whose lines would be joined with this one.
    recipient_name: id,
    status: 'vesting',
    shares_granted: shares,
    strike_price: strikePrice,
    grant_date: today,
  }
  const records = { ...capital, grants: [...capital.grants, grant] }
  const stages = saleStages(records, capital.shareClasses.map(toWaterfallClass), today)
  const { holders, payAt } = prepareSale(stages, { bankerFeePct: 0, escrowHoldbackPct: 0 }, digits)
  const position = holders.findIndex((line) => line.id === id)
  const kept = 1 - Math.min(Math.max(dilutionPct, 0), 100) / 100
  return (exitValue) => payAt(exitValue * kept).shareholderPayouts[position]?.payout ?? 0
}
