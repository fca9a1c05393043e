import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { views } from './views.ts'

/** The contracts of one workspace, from the first draft to the last day. */
export default function PactoraContent() {
  const { currentWorkspace } = useWorkspace()
  const navigate = useNavigate()
  const notices = useNotices(recordNotices, (place) => void navigate(`/pactora/${place}`), {
    app: 'pactora',
    workspace_id: currentWorkspace?.id,
  })
  return <AppFrame app="pactora" groups={views} notices={notices} />
}
