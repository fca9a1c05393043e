import { useCallback, useMemo } from 'react'
import { type Present, usePresence } from '#core/talk/presence.ts'

interface CellFact {
  cellKey: string | null
}

export type PresenceUser = Present<CellFact>

const noCell: CellFact = { cellKey: null }

/** Who else has the tab open, and in which cell they are. */
export function useSheetPresence(
  databaseId: string | undefined,
  currentUserId: string | undefined,
) {
  const { people, update } = usePresence<CellFact>('gridmere-presence:', databaseId, noCell)
  const presenceUsers = useMemo(
    () => people.filter(({ userId }) => userId !== currentUserId),
    [people, currentUserId],
  )
  const trackCell = useCallback(
    (rowId?: string, propertyId?: string) =>
      update({ cellKey: rowId && propertyId ? `${rowId}:${propertyId}` : null }),
    [update],
  )
  return useMemo(
    () => ({
      presenceUsers,
      currentUserId,
      trackCell,
      getUsersEditingCell: (rowId: string, propertyId: string) =>
        presenceUsers.filter(({ cellKey }) => cellKey === `${rowId}:${propertyId}`),
      getCellPresenceMap: (): ReadonlyMap<string, PresenceUser> =>
        new Map(presenceUsers.flatMap((user) => (user.cellKey ? [[user.cellKey, user]] : []))),
    }),
    [presenceUsers, currentUserId, trackCell],
  )
}

export type SheetPresence = ReturnType<typeof useSheetPresence>
