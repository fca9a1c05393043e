/*
 * Builds the list of members from the workspace's colleagues and from deal owners who are no
 * longer among them. The result is the colleagues' query with its data replaced, so callers can
 * treat it as a query.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { colleaguesOf } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import type { Deal } from '#lib/deals/deal.ts'
import type { TeamMember } from '#lib/deals/teamFigures.ts'

/** The members, and those who have left but own deals: last year's revenue doesn't leave with them. */
export function useDealwrightTeam(workspaceId: string | undefined, deals: readonly Deal[]) {
  const query = useQuery(colleaguesOf(workspaceId))
  const { data } = query
  const owners = useMemo(() => new Set(deals.map(({ ownerId }) => ownerId)), [deals])
  const former = useMemo(() => {
    const here = new Set(data?.map(({ userId }) => userId))
    // Drops the empty owner ids of deals that belong to nobody.
    return [...owners].filter((id) => id && !here.has(id))
  }, [data, owners])
  // Until the colleagues are loaded, every owner would seem to have left, so nobody is looked up
  // before.
  const personOf = usePeople(data ? former : [])
  const members = useMemo(
    (): TeamMember[] | undefined =>
      data && [
        ...data
          // Guests see no deals.
          .filter(({ userId, role }) => role !== 'guest' || owners.has(userId))
          .map(({ userId, name, avatarUrl, role }) => ({
            userId,
            displayName: name || 'Unknown',
            avatarUrl,
            role,
          })),
        ...former.map((userId) => {
          // Only the name and picture are looked up; the role is a fixed text.
          const { name, avatarUrl } = personOf(userId)
          return { userId, displayName: name || 'Unknown', avatarUrl, role: 'has left' }
        }),
      ],
    [data, former, owners, personOf],
  )
  return { ...query, data: members }
}
