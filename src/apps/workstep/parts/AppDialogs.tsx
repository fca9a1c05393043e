import { lazy, Suspense } from 'react'
import { useWorkstepApp } from './WorkstepAppProvider.tsx'

const NewProjectDialog = lazy(() => import('../projects/NewProjectDialog.tsx'))
const ProjectSettingsDialog = lazy(() => import('../projects/ProjectSettingsDialog.tsx'))
const ArchiveDialog = lazy(() => import('../projects/ArchiveDialog.tsx'))
const NewTaskDialog = lazy(() => import('../task/NewTaskDialog.tsx'))
const AskAiDialog = lazy(() => import('../ai/AskAiDialog.tsx'))

/** The dialogs that any view, key or command can open. */
export function AppDialogs() {
  const { asked, ask } = useWorkstepApp()
  const close = () => ask(undefined)
  return (
    <Suspense>
      {asked?.kind === 'task' && <NewTaskDialog {...asked} onClose={close} />}
      {asked?.kind === 'project' && <NewProjectDialog onClose={close} />}
      {asked?.kind === 'settings' && (
        <ProjectSettingsDialog projectId={asked.project.id} onClose={close} />
      )}
      {asked?.kind === 'archive' && <ArchiveDialog onClose={close} />}
      {asked?.kind === 'ai' && <AskAiDialog onClose={close} />}
    </Suspense>
  )
}
