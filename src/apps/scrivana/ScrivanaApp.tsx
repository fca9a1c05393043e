import { useEffect } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { ScrivanaOverlayProvider } from './frame/overlayContext.ts'
import { useScrivanaUiState } from './frame/uiState.ts'
import { FolderTree } from './home/FolderTree.tsx'
import { sendDrafts } from './records/documentText.ts'
import { views } from './views.ts'

/** The documents app: what one workspace writes to others. */
export default function ScrivanaApp() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const ui = useScrivanaUiState()
  const workspaceId = currentWorkspace?.id
  const userId = user?.id
  useLiveRows('scrivana-', ['scrivana_documents', 'scrivana_folders'], 'workspace_id', workspaceId)
  useEffect(() => {
    if (workspaceId && userId) sendDrafts(workspaceId, userId)
  }, [workspaceId, userId])
  return (
    <ScrivanaOverlayProvider value={ui}>
      <AppFrame app="scrivana" groups={views} tree={<FolderTree />} />
    </ScrivanaOverlayProvider>
  )
}
