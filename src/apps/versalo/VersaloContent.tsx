/*
 * Puts the app's views, settings and notices into the common frame, and adds a button area that
 * shows the sync state of the file open in the editor.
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
import { useVersalo } from './parts/useVersalo.ts'
import { keptSegments } from './records/segments.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

/** A workspace's translations. */
export default function VersaloContent() {
  const { workspaceId, userId } = useVersalo()
  useUndoKey()
  // Waits until the user is known, and runs again if another user takes over.
  useEffect(() => {
    if (userId) sendKept(keptSegments, userId)
  }, [userId])
  const navigate = useNavigate()
  const open = useCallback((place: string) => void navigate(`/versalo/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'versalo', workspace_id: workspaceId })
  return (
    <AppFrame
      app="versalo"
      groups={views}
      settings={settings}
      notices={notices}
      buttons={<TranslationSync />}
    />
  )
}

/** Tells whether what was written in the open file is stored, and asks where a colleague was faster. */
function TranslationSync() {
  const { view, detail } = useFrame()
  // Hooks must run on each render, so the list is asked for outside the editor too, and only the
  // chip's list is left empty there. A detail like "abc?segment=7" is cut to the file's id, "abc".
  const segments = useKeptList(keptSegments, view === 'editor' ? detail.split('?')[0]! : '')
  return <SyncChip lists={view === 'editor' ? [{ field: 'translation', list: segments }] : []} />
}
