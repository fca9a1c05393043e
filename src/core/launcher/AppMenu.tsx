import { Ellipsis, FolderPlus, Star, StarOff } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuCheckItem, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { FOLDER_LIMIT, toggled } from './folders.ts'
import type { LauncherApp } from './launcherApps.ts'

interface AppMenuProps {
  app: LauncherApp
  open: boolean
  onOpenChange: (open: boolean) => void
  onNewFolder: (app: LauncherApp) => void
}

/** What can be arranged about one app. */
export function AppMenu({ app, open, onOpenChange, onNewFolder }: AppMenuProps) {
  const { favorites, folders, toggleFavorite, updateFolder } = useAppLauncher()
  const isFavorite = favorites.includes(app.id)
  return (
    <DropdownMenu
      open={open}
      onOpenChange={onOpenChange}
      align="end"
      trigger={
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={`Arrange ${app.name}`}
          className="absolute top-1 right-1 size-6 text-muted-foreground not-group-hover:not-group-data-focused:out-of-sight"
        >
          <Ellipsis aria-hidden />
        </Button>
      }
    >
      <MenuItem icon={isFavorite ? StarOff : Star} onClick={() => toggleFavorite(app.id)}>
        {isFavorite ? 'Remove from favorites' : 'Add to favorites'}
      </MenuItem>
      {folders.length > 0 && (
        <Submenu icon={FolderPlus} label="Folders">
          {folders.map((folder) => (
            <MenuCheckItem
              key={folder.id}
              checked={folder.appIds.includes(app.id)}
              onCheckedChange={() =>
                updateFolder(folder.id, { appIds: toggled(folder.appIds, app.id) })
              }
            >
              {folder.name}
            </MenuCheckItem>
          ))}
        </Submenu>
      )}
      <MenuSeparator />
      <MenuItem
        icon={FolderPlus}
        disabled={folders.length >= FOLDER_LIMIT}
        onClick={() => onNewFolder(app)}
      >
        New folder with this app…
      </MenuItem>
    </DropdownMenu>
  )
}
