import { Ellipsis, FolderPlus, Star, StarOff } from 'lucide-react'
import type { HTMLAttributes, MouseEvent } from 'react'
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
import { createSoundPlayer } from './launcherSounds.ts'

interface AppMenuProps {
  app: LauncherApp
  open: boolean
  onOpenChange: (open: boolean) => void
  onNewFolder: (app: LauncherApp) => void
  tabIndex?: number
}

/** What can be arranged about one app. */
function AppMenu({ app, open, onOpenChange, onNewFolder, tabIndex }: AppMenuProps) {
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
          tabIndex={tabIndex}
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
  cellProps: HTMLAttributes<HTMLElement>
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
  const { accessibilityConfig, animationConfig, cardStyle, feedbackConfig } = config
  const card = {
    ...cellProps,
    'aria-label': app.name,
    'aria-description': app.description,
    // The menu reports its clicks here too.
    onClick: ({ target, currentTarget }: MouseEvent) => {
      if ((target as Element).closest('button, [role=gridcell]') === currentTarget) onPick()
    },
    onPointerEnter: () => {
      prefetchAppModule(app.id)
      createSoundPlayer(feedbackConfig)('hover')
    },
  }
  return (
    <div
      {...card}
      style={{
        transitionDuration: moves ? '150ms' : '0s',
        animationDelay: `${position * stagger[animationConfig.staggerSpeed]}ms`,
      }}
      className={cn(
        cardClass(config, moves),
        enters && 'animate-appear',
        isFirstHit && 'border-primary',
      )}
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
      {isFirstHit && <Kbd keys="↵" className="group-hover:hidden" />}
      <AppMenu app={app} tabIndex={cellProps.tabIndex} {...menu} />
    </div>
  )
}
