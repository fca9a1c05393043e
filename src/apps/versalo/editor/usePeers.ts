import { useEffect, useMemo } from 'react'
import { usePresence } from '#core/talk/presence.ts'

const begun = { segmentId: '' }

/** Who else has the file open, and on which segment they are. */
export function usePeers(translationId: string, userId: string, activeId = '') {
  const { people, update } = usePresence('versalo-presence-', translationId, begun)
  useEffect(() => update({ segmentId: activeId }), [update, activeId])
  const peers = useMemo(() => {
    const others = people.filter((person) => person.userId !== userId)
    return new Map(others.map((person) => [person.segmentId, person]))
  }, [people, userId])
  return { people, peers }
}
