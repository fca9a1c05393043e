/*
 * Registers three finders over the shared deal-flow state, one each for deals, companies and
 * people. Every finder joins the typed words with spaces, passes them to `searchDealFlow` and
 * turns its own part of the answer into entries whose `run` opens the record.
 */
import { Building2, Handshake, UserRound } from 'lucide-react'
import { useFinder } from '#core/ui/finders.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { searchDealFlow } from './searchDealFlow.ts'

/** Lets the palette find deals, companies and people. */
export function useDealFlowFinders(): void {
  const state = useDealFlowState()
  // Each finder calls this for itself and keeps one of the three lists, so the limits and matching
  // rules stay in `searchDealFlow`.
  const search = (words: string[]) => searchDealFlow(words.join(' '), state)
  useFinder({
    group: 'Deals',
    find: async (words) =>
      search(words).deals.map(({ id, title, companyName, roundType }) => ({
        id,
        label: title,
        icon: Handshake,
        detail: `${companyName} · ${roundType}`,
        // Deals open through `handleDealClick`, while companies and people go through `open` with
        // their kind.
        run: () => state.handleDealClick(id),
      })),
  })
  useFinder({
    group: 'Companies',
    find: async (words) =>
      search(words).companies.map(({ id, name, sector, stage }) => ({
        id,
        label: name,
        icon: Building2,
        detail: `${sector} · ${stage}`,
        run: () => state.open({ kind: 'company', id }),
      })),
  })
  useFinder({
    group: 'People',
    find: async (words) =>
      search(words).people.map(({ id, name, companyName, warmth }) => ({
        id,
        label: name,
        icon: UserRound,
        detail: [companyName, warmth].filter(Boolean).join(' · '),
        // The detail above joins only what is filled in, so a person without a company shows just
        // the warmth and no stray dot.
        run: () => state.open({ kind: 'person', id }),
      })),
  })
}
