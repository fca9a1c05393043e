import { FolderOpen, SearchX } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import type { GroupDraft } from './GroupDialog.tsx'

/** Why there is nothing to show, and the step that helps. */
export function NoApps({ onEdit }: { onEdit: (group: GroupDraft) => void }) {
  const { view, changeView, chosenFolder, chosenCollection } = useAppLauncher()
  const search = view.search.trim()
  if (search) {
    return (
      <EmptyState
        icon={SearchX}
        title={`No app matches “${search}”`}
        {...(view.tab !== 'all' && {
          actionLabel: 'Search all apps',
          onAction: () => changeView({ tab: 'all', folderId: undefined }),
        })}
      />
    )
  }
  const group: GroupDraft | undefined = chosenFolder
    ? { ...chosenFolder, kind: 'folder' }
    : chosenCollection && !chosenCollection.isPreset
      ? { ...chosenCollection, kind: 'collection' }
      : undefined
  return (
    <EmptyState
      icon={FolderOpen}
      title="No apps here yet"
      {...(group && { actionLabel: 'Choose apps', onAction: () => onEdit(group) })}
    />
  )
}
