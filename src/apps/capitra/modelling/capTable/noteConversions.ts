/*
 * Reads a company's SAFEs and notes and works out what they become at a given valuation. notesOf
 * lists what is owed today, whatever the valuation; convertNotes runs a single round through
 * equity.roundsOf and reshapes the outcome into a summary. Both keep the ids of the safes, so a
 * note finds its conversion through byId.
 */
import { isOutstanding } from '#lib/equity/conversion.ts'
import { noteConversionAmount } from '#lib/equity/noteInterest.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import type {
  FundraiseConvertibleNote,
  NoteConversionSummary,
} from '../estimates/computeNoteConversions.ts'

/** The company's outstanding SAFEs and notes, with the interest up to today. */
export const notesOf = ({ capital, today }: RoundEquity): FundraiseConvertibleNote[] =>
  capital.safes.filter(isOutstanding).map((safe) => {
    const totalOwed = noteConversionAmount(safe, today)
    // A SAFE may carry just an investment amount, so a principal that comes out as 0 falls back to
    // it.
    const principal = toNumber(safe.principal_amount) || toNumber(safe.investment_amount)
    // A cap of 0 becomes null, meaning none, and a discount of 20 becomes 0.2. Interest is what is
    // owed beyond the principal, and never less than zero.
    return {
      id: safe.id,
      holder: safe.investor_name,
      principal,
      interest: Math.max(0, totalOwed - principal),
      totalOwed,
      cap: toNumber(safe.valuation_cap) || null,
      discount: toNumber(safe.discount_percent) / 100,
      issueDate: safe.issue_date ?? '',
    }
  })

interface ConvertedNotes extends NoteConversionSummary {
  pricePerShare: number
  /** By the notes' ids; one that can't convert is missing. */
  byId: ReadonlyMap<string, NoteConversionSummary['conversions'][number]>
}

/** How they convert at a valuation, in the form of `computeNoteConversions` and by the rules that close a round. */
export function convertNotes(
  equity: RoundEquity,
  preMoneyValuation: number,
  raiseAmount: number,
): ConvertedNotes | undefined {
  // One round without a pool increase, so that the result shows the effect of the notes and the
  // new money.
  const { conversions, finalOwnership, finalShares, roundResults, convertedShares } =
    equity.roundsOf([
      { id: 'round', name: 'round', raiseAmount, preMoneyValuation, optionPoolExpansion: 0 },
    ])
  const [result] = roundResults
  // Negating the comparison turns away NaN along with zero and negative prices.
  if (!result || !(result.pricePerShare > 0)) return undefined
  const names = new Map(equity.capital.safes.map(({ id, investor_name }) => [id, investor_name]))
  // Any price source other than 'cap' is reported as 'discount'.
  const byId = new Map(
    conversions.map(({ id, shares, pricePerShare, priceSource }) => [
      id,
      {
        holder: names.get(id) ?? '',
        method: priceSource === 'cap' ? ('cap' as const) : ('discount' as const),
        conversionPrice: pricePerShare,
        sharesIssued: shares,
        ownershipPct: percentOfWhole(shares, finalShares),
      },
    ]),
  )
  return {
    pricePerShare: result.pricePerShare,
    byId,
    conversions: [...byId.values()],
    dilutionFromConvertibles: percentOfWhole(convertedShares, finalShares),
    dilutionFromNewRaise: percentOfWhole(result.newShares, finalShares),
    foundersPct: sum(
      finalOwnership
        .filter(({ type }) => type.toLowerCase() === 'founder')
        .map(({ finalPct }) => finalPct),
    ),
  }
}
