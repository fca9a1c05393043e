/*
 * Sets how the boards of a workspace are kept and gives components the list together with its
 * actions. Creating, updating, deleting and putting back all go through the one change function of
 * the kept list. Deleting only writes a time into deleted_at, which hides the board from boards
 * but leaves its row in the list, so clearing the field brings it back.
 */
import { useCallback, useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { toast } from '#core/ui/toast.tsx'
import { useSlatewell } from '../parts/useSlatewell.ts'

export type Board = Row<'slatewell_boards'>
export type BoardChange = Partial<
  Pick<Board, 'title' | 'background' | 'is_sketchy' | 'thumbnail' | 'is_public' | 'public_until'>
>

export const keptBoards = keptTable({
  table: 'slatewell_boards',
  scope: 'workspace_id',
  fields: [
    'title',
    'background',
    'is_sketchy',
    'thumbnail',
    'is_public',
    'public_until',
    'deleted_at',
  ],
  latestWins: ['background', 'is_sketchy', 'thumbnail', 'is_public', 'public_until', 'deleted_at'],
  hiddenBy: 'deleted_at',
  // The times are compared as text, and the later one gets -1 and so comes first.
  order: (a, b) => (a.created_at < b.created_at ? 1 : a.created_at > b.created_at ? -1 : 0),
})

/** The workspace's boards, the newest first, and all that can be done to them. */
export function useBoards() {
  const { workspaceId, userId } = useSlatewell()
  const list = useKeptList(keptBoards, workspaceId)
  const { change } = list
  const boards = useMemo(() => list.rows.filter(({ deleted_at }) => !deleted_at), [list.rows])
  // Returns what change returns, so a caller can wait until the fields are stored.
  const updateBoard = useCallback(
    (id: string, fields: BoardChange) => change({ changed: new Map([[id, fields]]) }),
    [change],
  )
  return {
    list,
    query: list.query,
    boards,
    /** Also those that somebody deleted: they can come back for a day. */
    boardOf: (id: string) => list.rows.find((board) => board.id === id),
    updateBoard,
    /** Gives its id once it is stored: nothing can stand on it before. */
    async createBoard(title: string, fields: BoardChange = {}): Promise<string> {
      const now = new Date().toISOString()
      // The given fields come last and win over the defaults. A title of nothing but spaces
      // becomes “Untitled board”.
      const board: Board = {
        id: crypto.randomUUID(),
        workspace_id: workspaceId,
        title: title.trim() || 'Untitled board',
        background: null,
        is_sketchy: false,
        thumbnail: null,
        is_public: false,
        public_slug: null,
        public_until: null,
        deleted_at: null,
        created_by: userId || null,
        created_at: now,
        updated_at: now,
        ...fields,
      }
      // Appears only when storing takes longer than three seconds, so a quick save stays silent.
      const waiting = setTimeout(
        () => toast.info('The board opens as soon as there is a connection.'),
        3000,
      )
      try {
        await leaveOut(() => change({ added: [board] })).stored
      } finally {
        // Runs after a failure too, or the message would still promise a board that was not
        // stored. The error itself goes on to the caller.
        clearTimeout(waiting)
      }
      return board.id
    },
    deleteBoard({ id, title }: Board) {
      const { undo } = change({
        changed: new Map([[id, { deleted_at: new Date().toISOString() }]]),
      })
      offerUndo(`“${title}” deleted`, undo)
    },
    putBack: (id: string) => change({ changed: new Map([[id, { deleted_at: null }]]) }),
  }
}
