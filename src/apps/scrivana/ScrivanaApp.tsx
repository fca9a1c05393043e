import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { type SidebarControl, useSidebarMode } from '#core/frame/useSidebarMode.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { sendLines } from './editor/useTitle.ts'
import { ScrivanaOverlayProvider } from './frame/overlayContext.ts'
import { useScrivanaUiState } from './frame/uiState.ts'
import { FolderTree } from './home/FolderTree.tsx'
import { UnsavedDocuments } from './home/UnsavedDocuments.tsx'
import { sendDrafts } from './records/documentText.ts'
import { views } from './views.ts'

/** While a document is open in a small window, the room is the page's until someone asks for the folders. */
function useSidebar(): SidebarControl {
  const usual = useSidebarMode('scrivana')
  const isTight = useMediaQuery('(max-width: 1200px)')
  const isWriting = /\/scrivana\/[\da-f-]{36}/i.test(useLocation().pathname)
  const [isWanted, setWanted] = useState(false)
  if (!isTight || !isWriting) return usual
  return {
    mode: isWanted ? 'expanded' : 'collapsed',
    label: isWanted ? 'Collapse sidebar' : 'Expand sidebar',
    toggle: () => setWanted(!isWanted),
  }
}

/** The documents app: what one workspace writes to others. */
export default function ScrivanaApp() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const ui = useScrivanaUiState()
  const workspaceId = currentWorkspace?.id
  const userId = user?.id
  useLiveRows(['scrivana_documents', 'scrivana_folders'], 'workspace_id', workspaceId)
  useEffect(() => {
    if (workspaceId && userId) void sendDrafts(workspaceId, userId)
  }, [workspaceId, userId])
  useEffect(() => {
    if (userId) sendLines(userId)
  }, [userId])
  return (
    <ScrivanaOverlayProvider value={ui}>
      <AppFrame
        app="scrivana"
        groups={views}
        tree={<FolderTree />}
        buttons={<UnsavedDocuments />}
        sidebar={useSidebar()}
      />
    </ScrivanaOverlayProvider>
  )
}
