import { Plus } from 'lucide-react'
import { useEffect } from 'react'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { sendKeptCells } from '#core/live/sendKeptCells.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { Assistant, AssistantButton } from './ai/Assistant.tsx'
import { keepChatsOf } from './ai/chat/keepChatsOf.ts'
import { NewPageButton } from './pages/NewPageButton.tsx'
import { PageTree } from './pages/PageTree.tsx'
import { sendDrafts } from './pages/pageText.ts'
import { UnsavedPages } from './pages/UnsavedPages.tsx'
import { sendLines } from './pages/usePageMetaAutosave.ts'
import { useLivePages } from './pages/usePageTree.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

const page = views.flatMap((group) => group.views).find(({ key }) => key === 'page')

/** The notes app: the pages of one workspace. */
export default function JotwellApp() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const workspaceId = currentWorkspace?.id
  const userId = user?.id
  keepChatsOf(userId)
  useLivePages(workspaceId)
  useEffect(() => {
    if (workspaceId && userId) void sendDrafts(workspaceId, userId)
  }, [workspaceId, userId])
  useEffect(() => {
    // The editor is large: it comes while the reader still chooses a page.
    whenAnswered(() => page?.screen?.preload?.())
  }, [])
  useEffect(() => {
    if (!userId) return
    sendKeptCells(userId)
    sendLines(userId)
  }, [userId])
  return (
    <AppFrame
      app="jotwell"
      groups={views}
      settings={settings}
      top={<NewPageButton icon={Plus} />}
      tree={<PageTree />}
      buttons={
        <>
          <UnsavedPages />
          <AssistantButton />
        </>
      }
      aside={<Assistant />}
    />
  )
}
