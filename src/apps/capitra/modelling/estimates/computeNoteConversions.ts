/*
 * Prices every note against the shares that exist before the round, then measures all parts
 * against the shares that exist after it. The order matters: each note's shares come from its own
 * price alone, but no percentage can be worked out before the shares of all notes and of the new
 * money are added up.
 */
import { sum } from '#lib/number.ts'

export interface FundraiseConvertibleNote {
  id: string
  holder: string
  principal: number
  interest: number
  /** What converts. */
  totalOwed: number
  cap: number | null
  /** A fraction: 0.2 are 20 %. */
  discount: number
  issueDate: string
}

export interface NotePreRoundShares {
  totalShares: number
  founders: { shares: number }
}

export interface ConvertibleConversion {
  holder: string
  method: 'cap' | 'discount'
  conversionPrice: number
  sharesIssued: number
  ownershipPct: number
}

export interface NoteConversionSummary {
  conversions: ConvertibleConversion[]
  dilutionFromConvertibles: number
  dilutionFromNewRaise: number
  foundersPct: number
}

/**
 * A quick estimate in which every cap counts the shares before the round and none of the others that convert. What people
 * are shown of their own notes comes from `prepareOutcomes`.
 */
export function computeNoteConversions(
  preMoney: number,
  newMoney: number,
  notes: readonly FundraiseConvertibleNote[],
  { totalShares, founders }: NotePreRoundShares,
): NoteConversionSummary {
  const price = preMoney / totalShares
  const issued = notes.map(({ holder, totalOwed, cap, discount }) => {
    const discounted = price * (1 - discount)
    // A cap of null or 0 becomes Infinity, so the discounted price wins. At a price of 10, a cap
    // of 4,000,000 on 1,000,000 shares gives 4, which beats 8 after a discount of 0.2. A tie
    // counts as a discount.
    const capped = cap ? cap / totalShares : Infinity
    const conversionPrice = Math.min(capped, discounted)
    return {
      holder,
      method: capped < discounted ? ('cap' as const) : ('discount' as const),
      conversionPrice,
      sharesIssued: totalOwed / conversionPrice,
    }
  })
  const converted = sum(issued.map(({ sharesIssued }) => sharesIssued))
  const newShares = newMoney / price
  const percent = (shares: number) => (shares / (totalShares + converted + newShares)) * 100
  return {
    conversions: issued.map((one) => ({ ...one, ownershipPct: percent(one.sharesIssued) })),
    dilutionFromConvertibles: percent(converted),
    dilutionFromNewRaise: percent(newShares),
    foundersPct: percent(founders.shares),
  }
}
