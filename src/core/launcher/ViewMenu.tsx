import { FolderPlus, Layers, Settings2, SlidersHorizontal, SquarePen } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { allCollections, COLLECTION_LIMIT, FOLDER_LIMIT } from './folders.ts'
import { type GroupDraft, newGroup } from './GroupDialog.tsx'
import type { SortOrder } from './launcherConfig.ts'

export const sortOrders: { value: SortOrder; label: string }[] = [
  { value: 'default', label: 'Favorites first' },
  { value: 'recent', label: 'Last opened' },
  { value: 'frequency', label: 'Most used' },
  { value: 'alphabetical', label: 'Name' },
]

/** How the apps are ordered and grouped. */
export function ViewMenu({ onEdit }: { onEdit: (group: GroupDraft) => void }) {
  const {
    catalogue,
    chosenCollection,
    collections,
    config,
    folders,
    launch,
    updateConfig,
    view,
    changeView,
  } = useAppLauncher()
  const exists = new Set(catalogue.all.map(({ id }) => id))
  // A built-in collection is worth its place once it would narrow the list.
  const offered = allCollections(collections).filter(({ isPreset, appIds }) => {
    const apps = appIds.filter((id) => exists.has(id)).length
    return !isPreset || (apps > 1 && apps < exists.size)
  })
  const own = chosenCollection?.isPreset ? undefined : chosenCollection

  return (
    <DropdownMenu
      align="end"
      trigger={<IconButton icon={SlidersHorizontal} label="Sort and group" />}
    >
      <MenuChoice
        label="Sort by"
        value={config.behaviorConfig.sortOrder}
        options={sortOrders}
        onValueChange={(sortOrder) =>
          updateConfig({ behaviorConfig: { ...config.behaviorConfig, sortOrder } })
        }
      />
      {offered.length > 0 && (
        <>
          <MenuSeparator />
          <MenuChoice
            label="Show"
            value={view.collectionId ?? ''}
            options={[
              { value: '', label: 'All apps' },
              ...offered.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onValueChange={(id) => changeView({ collectionId: id || undefined })}
          />
        </>
      )}
      <MenuSeparator />
      {own && (
        <MenuItem
          icon={SquarePen}
          onClick={() => onEdit({ ...own, kind: 'collection' })}
        >{`Edit “${own.name}”…`}</MenuItem>
      )}
      <MenuItem
        icon={Layers}
        disabled={collections.length >= COLLECTION_LIMIT}
        onClick={() => onEdit(newGroup('collection'))}
      >
        New collection…
      </MenuItem>
      <MenuItem
        icon={FolderPlus}
        disabled={folders.length >= FOLDER_LIMIT}
        onClick={() => onEdit(newGroup('folder'))}
      >
        New folder…
      </MenuItem>
      {exists.has('choosel') && (
        <>
          <MenuSeparator />
          <MenuItem icon={Settings2} onClick={() => launch('choosel')}>
            Launcher settings
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  )
}
