import { useCallback, useEffect } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { sendKept } from '#core/live/openLists.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { useKeptList } from '#core/live/useKeptList.ts'
import { useFinder } from '#core/ui/finders.ts'
import { matchesSearch } from '#lib/text.ts'
import { boardKeys } from './board/boardKeys.ts'
import { useSlatewell } from './parts/useSlatewell.ts'
import { useBoards } from './records/boards.ts'
import { keptConnectors } from './records/connectors.ts'
import { keptElements } from './records/elements.ts'
import { views } from './views.ts'

/** The boards of a workspace. */
export default function SlatewellContent() {
  const { workspaceId, userId } = useSlatewell()
  const { list, boards } = useBoards()
  useUndoKey()
  useEffect(() => {
    if (!userId) return
    sendKept(keptElements, userId)
    sendKept(keptConnectors, userId)
  }, [userId])
  const navigate = useNavigate()
  const isBoard = /\/boards\/./.test(useLocation().pathname)
  const open = useCallback((place: string) => void navigate(`/slatewell/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'slatewell', workspace_id: workspaceId })
  useFinder({
    group: 'Boards',
    find: async (words) =>
      boards
        .filter(({ title }) => words.every((word) => matchesSearch(word, [title])))
        .slice(0, 8)
        .map(({ id, title }) => ({ id, label: title, run: () => open(`boards/${id}`) })),
  })
  return (
    <AppFrame
      app="slatewell"
      groups={views}
      notices={notices}
      keys={isBoard ? boardKeys : undefined}
      buttons={<BoardSync boards={list} />}
    />
  )
}

/** Tells of the board in front, too: what somebody drew there may wait, or be a question. */
function BoardSync({ boards }: { boards: ReturnType<typeof useBoards>['list'] }) {
  const { view, detail } = useFrame()
  const boardId = view === 'boards' ? detail : ''
  const elements = useKeptList(keptElements, boardId)
  const connectors = useKeptList(keptConnectors, boardId)
  return (
    <SyncChip
      lists={[
        { field: 'board', list: boards },
        { field: 'element', list: elements },
        { field: 'connector', list: connectors },
      ]}
    />
  )
}
