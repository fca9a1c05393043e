import { FolderOpen, SearchX } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import type { GroupDraft } from './GroupDialog.tsx'

/** Why there is nothing to show, and the step that helps. */
export function NoApps({ onEdit }: { onEdit: (group: GroupDraft) => void }) {
  const { view, changeView, folders, collections } = useAppLauncher()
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
  const folder = folders.find(({ id }) => id === view.folderId)
  const collection = collections.find(({ id }) => id === view.collectionId)
  return (
    <EmptyState
      icon={FolderOpen}
      title="No apps here yet"
      {...((folder ?? collection) && {
        actionLabel: 'Choose apps',
        onAction: () =>
          folder
            ? onEdit({ ...folder, kind: 'folder' })
            : collection && onEdit({ ...collection, kind: 'collection' }),
      })}
    />
  )
}
