/*
 * Frames the app for one workspace, with its navigation, notices, search and sync chip. The decks
 * come from one `useDecks` call that serves both the finder and the chip, and `open` turns a place
 * within the app into a route for the finder and the notices.
 */
import { useCallback, useEffect } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { sendKept } from '#core/live/openLists.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { useKeptList } from '#core/live/useKeptList.ts'
import { useFinder } from '#core/ui/finders.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDeckora } from './parts/useDeckora.ts'
import { useDecks } from './records/decks.ts'
import { keptSlides } from './records/slides.ts'
import { views } from './views.ts'

/** The presentations of a workspace. */
export default function DeckoraContent() {
  const { workspaceId, userId } = useDeckora()
  const { list, decks } = useDecks()
  useUndoKey()
  useEffect(() => {
    // Waits for a user id and runs again when it changes, since what is kept is sent for one user.
    if (userId) sendKept(keptSlides, userId)
  }, [userId])
  const navigate = useNavigate()
  const open = useCallback((place: string) => void navigate(`/deckora/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'deckora', workspace_id: workspaceId })
  useFinder({
    group: 'Presentations',
    // More words narrow the result, as each has to match the title. At most eight decks come back,
    // in the order of `decks`.
    find: async (words) =>
      decks
        .filter(({ title }) => words.every((word) => matchesSearch(word, [title])))
        .slice(0, 8)
        .map(({ id, title }) => ({ id, label: title, run: () => open(`decks/${id}`) })),
  })
  return (
    <AppFrame app="deckora" groups={views} notices={notices} buttons={<DeckSync decks={list} />} />
  )
}

/** Tells of the deck in front, too: what somebody changed there may wait, or be a question. */
function DeckSync({ decks }: { decks: ReturnType<typeof useDecks>['list'] }) {
  const { view, detail } = useFrame()
  // `detail` can hold more than the id: `ab12/3?x` gives `ab12`.
  const slides = useKeptList(keptSlides, view === 'decks' ? detail.split(/[/?]/)[0]! : '')
  return (
    <SyncChip
      lists={[
        { field: 'presentation', list: decks },
        { field: 'slide', list: slides },
      ]}
    />
  )
}
