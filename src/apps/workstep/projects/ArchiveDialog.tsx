/*
 * Lists the archived projects from the app's shared state, each with its name as a button that
 * opens it and the day it was archived, where one is known. Those who may edit can also bring a
 * project back. That doesn't call `onClose`, so several can be restored one after the other.
 */
import { Archive } from 'lucide-react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { restoreProject } from '../records/projects.ts'

/** Projects that are over, and the way back. */
export default function ArchiveDialog({ onClose }: { onClose: () => void }) {
  // The list is the provider's and no copy is kept here, so what the dialog shows follows the
  // app's state.
  const { archived, canEdit, openProject } = useWorkstepApp()
  return (
    <Dialog open onOpenChange={onClose} title="Archived projects" size="md">
      <DialogBody className="gap-0 pb-4">
        {archived.length === 0 && (
          <EmptyHint
            icon={Archive}
            title="Nothing in the archive"
            hint="Every project is active."
          />
        )}
        {archived.map((project) => (
          <div
            key={project.id}
            className="flex min-h-11 items-center gap-3 border-b last:border-b-0"
          >
            <IconDisplay icon={project.icon} />
            <button
              type="button"
              className="min-w-0 flex-1 truncate text-left hover:underline"
              onClick={() => {
                // Opening a project from here also closes the dialog, which would otherwise be
                // left standing over it.
                onClose()
                openProject(project.id)
              }}
            >
              {project.name}
            </button>
            <span className="text-muted-foreground text-xs">
              {project.archived_at && writeDate(project.archived_at)}
            </span>
            {canEdit && (
              <Button size="sm" variant="outline" onClick={() => restoreProject(project)}>
                Bring back
              </Button>
            )}
          </div>
        ))}
      </DialogBody>
    </Dialog>
  )
}
