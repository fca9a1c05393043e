import { useMemo } from 'react'
import type { Deal } from '#lib/deals/deal.ts'

/** Whoever has deals, also those who have left. */
export const useOwners = (deals: readonly Deal[]): readonly string[] =>
  useMemo(() => [...new Set(deals.flatMap(({ ownerId }) => ownerId || []))], [deals])
