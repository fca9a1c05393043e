import { Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useWorkstepApp } from './WorkstepAppProvider.tsx'

const NewProjectDialog = lazyView(() => import('../projects/NewProjectDialog.tsx'))
const ProjectSettingsDialog = lazyView(() => import('../projects/ProjectSettingsDialog.tsx'))
const ArchiveDialog = lazyView(() => import('../projects/ArchiveDialog.tsx'))
/** Whoever asks for a new task goes on typing its name: the app brings it ahead of time. */
export const NewTaskDialog = lazyView(() => import('../task/NewTaskDialog.tsx'))
const AskAiDialog = lazyView(() => import('../ai/AskAiDialog.tsx'))

/** The dialogs that any view, key or command can open. */
export function AppDialogs() {
  const { asked, ask } = useWorkstepApp()
  const close = () => ask(undefined)
  if (!asked) return null
  return (
    <AppErrorBoundary>
      <Suspense>
        {asked.kind === 'task' && <NewTaskDialog {...asked} onClose={close} />}
        {asked.kind === 'project' && <NewProjectDialog onClose={close} />}
        {asked.kind === 'settings' && (
          <ProjectSettingsDialog projectId={asked.project.id} onClose={close} />
        )}
        {asked.kind === 'archive' && <ArchiveDialog onClose={close} />}
        {asked.kind === 'ai' && <AskAiDialog onClose={close} />}
      </Suspense>
    </AppErrorBoundary>
  )
}
