import { useQueries } from '@tanstack/react-query'
import { pendingAt } from '../../views.ts'
import { useEquity } from '../EquityProvider.tsx'
import { type OfferedView, placeOf } from './offeredViews.ts'

/** What waits behind each sub-tab of a view, by its slug. */
export function usePendingCounts(view: OfferedView | undefined): Record<string, number> {
  const { companyId } = useEquity()
  const counted = (view?.subTabs ?? []).flatMap(({ slug }) => {
    const pending = pendingAt(placeOf(view?.key ?? '', slug))
    return pending ? [{ slug, query: pending(companyId) }] : []
  })
  const counts = useQueries({ queries: counted.map(({ query }) => query) })
  return Object.fromEntries(counted.map(({ slug }, i) => [slug, counts[i]?.data ?? 0]))
}
