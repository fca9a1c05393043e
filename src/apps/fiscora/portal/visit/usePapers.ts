import { useVisitAnswer } from '#core/outside/useVisitAnswer.ts'
import type { VisitSession } from '#core/outside/useVisitSession.ts'

/** An answer of the portal for whoever is signed in; without a query, that of its first page. */
export const usePapers = <Data>(
  session: Pick<VisitSession, 'sessionToken' | 'signOut'>,
  query?: string,
) => useVisitAnswer<Data>('fiscora-portal', session, query)
