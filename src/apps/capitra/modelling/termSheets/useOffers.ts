/*
 * Joins the round's term sheets with their clauses and works out a score and a dilution for each.
 */
import { useMemo } from 'react'
import { useFundraiseState } from '../../records/fundraise.ts'
import { clauses, type OfferTerms, offers, type TermSheetClause } from './offers.ts'
import { founderScoreOf } from './ratings.ts'

/** A term sheet with its clauses. */
export interface TermSheetOffer extends OfferTerms {
  founderScore?: number
  /** What the new money takes, in percent. */
  dilution: number
  clauses: readonly TermSheetClause[]
}

export function useOffers(): readonly TermSheetOffer[] {
  const { activeRound } = useFundraiseState()
  const { rows } = offers.records.useList(activeRound.id)
  const { rows: all } = clauses.records.useList(activeRound.id)
  return useMemo(() => {
    const own = Map.groupBy(all, ({ offerId }) => offerId)
    // Dilution is the new money's part of the post-money value: 2 million on 8 million pre-money
    // gives 2 / (8 + 2) * 100 = 20. With both at zero the division gives NaN, which || turns into
    // 0.
    return rows.map((offer) => ({
      ...offer,
      founderScore: founderScoreOf(own.get(offer.id) ?? []),
      dilution: (offer.amount / (offer.preMoney + offer.amount)) * 100 || 0,
      clauses: own.get(offer.id) ?? [],
    }))
  }, [rows, all])
}
