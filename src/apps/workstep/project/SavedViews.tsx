/*
 * Connects the shared menu of saved views to the records of one project. Stored rows are turned
 * into view settings when one is chosen, and the present settings are turned into a row when one
 * is saved. The parent applies a chosen view, as this component holds no settings itself.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'
import { SavedViews as ViewsMenu } from '#core/views/SavedViews.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { wideOnly } from './ViewOptions.tsx'
import { readViewSettings, storedView, type ViewSettings } from './viewSettings.ts'

type WorkstepSavedView = Row<'workstep_views'>

/**
 * There is no message for adding, because saving shows its own with the name of the view.
 */
const viewRecords = defineRecords({
  table: 'workstep_views',
  key: 'workstep-views',
  scope: 'project_id',
  order: [['created_at', 'asc']],
  messages: { updated: 'View updated', removed: 'View deleted' },
})

interface SavedViewsProps {
  projectId: string
  viewType: string
  settings: ViewSettings
  onSelect: (viewType: string, settings: ViewSettings) => void
}

/** Views under a name: the reader's own, and those that colleagues share. */
export function SavedViews({ projectId, viewType, settings, onSelect }: SavedViewsProps) {
  const { userId, canManage } = useWorkstepApp()
  const { rows } = viewRecords.useList(projectId)
  // Compares JSON texts, which differ as soon as keys stand in another order or a default is
  // missing. Both sides therefore pass through storedView, and the row through readViewSettings
  // before that. The kind of view has to match too.
  const isCurrent = ({ view_type, ...stored }: WorkstepSavedView) =>
    view_type === viewType &&
    JSON.stringify(storedView(readViewSettings(stored))) === JSON.stringify(storedView(settings))
  return (
    <ViewsMenu
      views={rows.map((view) => ({
        ...view,
        isOwn: view.user_id === userId,
        isShared: view.is_shared,
      }))}
      isCurrent={isCurrent}
      onSelect={(view) => onSelect(view.view_type, readViewSettings(view))}
      onSave={async (name) => {
        const row = { project_id: projectId, name, view_type: viewType }
        // The message after this line appears only once the adding has succeeded.
        await viewRecords.add({ ...row, ...storedView(settings) } as never)
        toast.success(`View "${name}" saved`)
      }}
      onShare={({ id }, is_shared) => viewRecords.update({ id, is_shared })}
      onRemove={({ id }) => viewRecords.remove(id)}
      canManage={canManage}
      labelClass={wideOnly}
    />
  )
}
