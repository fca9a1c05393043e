import type { TermSheetOffer } from './useOffers.ts'

/** The kindest to the founders; of several the one that values the company highest. Alone, none is the best. */
export const bestOffer = (
  offers: readonly Pick<TermSheetOffer, 'id' | 'founderScore' | 'preMoney'>[],
): string | undefined =>
  offers.length < 2
    ? undefined
    : [...offers].sort(
        (a, b) => (b.founderScore ?? -1) - (a.founderScore ?? -1) || b.preMoney - a.preMoney,
      )[0]?.id
