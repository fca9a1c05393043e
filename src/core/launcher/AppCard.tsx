import { Ellipsis, FolderPlus, Star, StarOff } from 'lucide-react'
import type { ComponentProps } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { prefetchAppModule } from '#core/apps/suiteApps.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Kbd } from '#core/ui/Kbd.tsx'
import { DropdownMenu, MenuCheckItem, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { FOLDER_LIMIT } from './folders.ts'
import type { LauncherApp } from './launcherApps.ts'
import { cardClass, iconClass, labelClass, stagger } from './launcherLook.ts'

interface AppMenuProps {
  app: LauncherApp
  open: boolean
  onOpenChange: (open: boolean) => void
  onNewFolder: (app: LauncherApp) => void
}

/** What can be arranged about one app. */
function AppMenu({ app, open, onOpenChange, onNewFolder }: AppMenuProps) {
  const { favorites, folders, toggleFavorite, toggleInFolder } = useAppLauncher()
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
          tabIndex={-1}
          aria-label={`Arrange ${app.name}`}
          className="absolute top-1 right-1 size-6 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover:opacity-100 data-popup-open:opacity-100"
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
              onCheckedChange={() => toggleInFolder(folder.id, app.id)}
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

interface AppCardProps extends AppMenuProps {
  /** Whether anything moves. */
  moves: boolean
  enters: boolean
  /** Enter in the search field opens it. */
  isFirstHit: boolean
  position: number
  cellProps: ComponentProps<'button'>
  onPick: () => void
}

export function AppCard({
  app,
  moves,
  enters,
  isFirstHit,
  position,
  cellProps,
  onPick,
  ...menu
}: AppCardProps) {
  const { config } = useAppLauncher()
  const { accessibilityConfig, animationConfig, cardStyle } = config
  const look = { transitionDuration: moves ? '150ms' : '0s' }
  const entrance = { animationDelay: `${position * stagger[animationConfig.staggerSpeed]}ms` }
  return (
    <div
      style={enters ? entrance : undefined}
      className={cn('group relative min-w-0', enters && 'animate-appear')}
    >
      <button
        type="button"
        {...cellProps}
        onClick={onPick}
        onPointerEnter={() => prefetchAppModule(app.id)}
        style={look}
        className={cn(cardClass(config, moves), isFirstHit && 'border-primary')}
      >
        <AppIcon appId={app.id} className={iconClass[cardStyle.size]} />
        <span className="min-w-0 flex-1">
          <span
            className={cn(
              'block truncate font-medium',
              labelClass[accessibilityConfig.labelFontSize],
            )}
          >
            {app.name}
          </span>
          {cardStyle.showDescriptions && cardStyle.size !== 'compact' && (
            <span
              className={cn(
                'mt-0.5 line-clamp-2 text-2xs leading-3.5',
                !accessibilityConfig.highContrast && 'text-muted-foreground',
              )}
            >
              {app.description}
            </span>
          )}
        </span>
        {isFirstHit && <Kbd keys="↵" />}
      </button>
      <AppMenu app={app} {...menu} />
    </div>
  )
}
