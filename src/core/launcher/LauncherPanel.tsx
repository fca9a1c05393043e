import { X } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { prefetchAppModule } from '#core/apps/suiteApps.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { plural } from '#lib/text.ts'
import { AppGrid, type GridHandle } from './AppGrid.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { FavoritesStrip } from './FavoritesStrip.tsx'
import { FolderBar } from './FolderBar.tsx'
import { GroupDialog, type GroupDraft, newGroup } from './GroupDialog.tsx'
import type { LauncherApp } from './launcherApps.ts'
import { NoApps } from './NoApps.tsx'
import { useLauncherTabs } from './useLauncherTabs.tsx'
import { ViewMenu } from './ViewMenu.tsx'

const renderAppIcon = ({ id }: LauncherApp, sizeClass: string) => (
  <AppIcon appId={id} className={sizeClass} />
)

/** A character that could begin a search, pressed outside any field. */
function startsSearch({ key, ctrlKey, metaKey, altKey, target, currentTarget }: KeyboardEvent) {
  const element = target as Element
  return (
    key.length === 1 &&
    key !== ' ' &&
    !(ctrlKey || metaKey || altKey) &&
    // Menus and dialogs report their keys here too, though they stand elsewhere on the page.
    currentTarget.contains(element) &&
    !element.matches('input, textarea')
  )
}

interface LauncherPanelProps {
  searchRef: RefObject<HTMLInputElement | null>
  /** Closes what the panel stands in. */
  onClose?: () => void
}

/** The apps, with everything that finds and arranges them. */
export function LauncherPanel({ searchRef, onClose }: LauncherPanelProps) {
  const launcher = useAppLauncher()
  const { changeView, chosenCollection, config, favoriteApps, launch, view, visibleApps } = launcher
  const grid = useRef<GridHandle>(null)
  const [group, setGroup] = useState<GroupDraft>()
  const tabs = useLauncherTabs()
  const searching = view.search.trim() !== ''
  const toSearch = () => searchRef.current?.focus()

  // The last folder may go while its tab is open.
  const tabIsGone = !tabs.some(({ value }) => value === view.tab)
  useEffect(() => {
    if (tabIsGone) changeView({ tab: 'all', folderId: undefined })
  }, [tabIsGone, changeView])

  const firstHit = searching ? visibleApps[0]?.id : undefined
  useEffect(() => {
    if (firstHit) prefetchAppModule(firstHit)
  }, [firstHit])

  const onSearchKey = (event: KeyboardEvent) => {
    if (event.target !== searchRef.current || event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown') grid.current?.enter()
    else if (event.key === 'Enter' && firstHit) launch(firstHit)
    else return
    event.preventDefault()
  }

  const leaveGrid = () => {
    if (!view.search) return onClose?.()
    changeView({ search: '' })
    toSearch()
  }

  const apps =
    visibleApps.length > 0 ? (
      <AppGrid
        ref={grid}
        onExitTop={toSearch}
        onEscape={leaveGrid}
        onNewFolder={(app) => setGroup(newGroup('folder', [app.id]))}
      />
    ) : (
      <NoApps onEdit={setGroup} />
    )

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: typing anywhere in the launcher searches.
    <div
      data-launcher
      onKeyDown={(event) => startsSearch(event) && toSearch()}
      className={cn(
        'mx-auto flex w-full flex-col gap-4 px-8',
        launcher.catalogue.all.length > 8 ? 'max-w-5xl' : 'max-w-3xl',
      )}
    >
      <div className="flex items-center gap-2">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: keys of the field inside. */}
        <div onKeyDown={onSearchKey} className="min-w-0 flex-1">
          <SearchField
            ref={searchRef}
            value={view.search}
            onValueChange={(search) => changeView({ search })}
            label="Find an app"
            className="h-10 w-full text-base"
          />
        </div>
        <ViewMenu onEdit={setGroup} />
      </div>

      {config.behaviorConfig.showFavorites && favoriteApps.length > 0 && !searching && (
        <FavoritesStrip
          favorites={favoriteApps}
          onSelect={launch}
          onReorder={launcher.setFavorites}
          renderAppIcon={renderAppIcon}
          compact={config.cardStyle.size === 'compact'}
        />
      )}

      {chosenCollection && !searching && (
        <p className="flex items-center gap-2">
          <span className="font-medium">{chosenCollection.name}</span>
          <span className="text-muted-foreground">{chosenCollection.description}</span>
          <Button size="sm" variant="ghost" onClick={() => changeView({ collectionId: undefined })}>
            <X aria-hidden /> Show all
          </Button>
        </p>
      )}

      {tabs.length > 1 ? (
        <Tabs
          label="Groups of apps"
          tabs={tabs}
          value={view.tab}
          onValueChange={(tab) => changeView({ tab, folderId: undefined })}
        >
          <TabPanel value={view.tab} tabIndex={-1} className="flex flex-col gap-4">
            {view.tab === 'folders' && <FolderBar onEdit={setGroup} />}
            {apps}
          </TabPanel>
        </Tabs>
      ) : (
        apps
      )}
      <p role="status" className="sr-only">
        {searching && `${plural(visibleApps.length, 'app')} found`}
      </p>
      {group && <GroupDialog group={group} onClose={() => setGroup(undefined)} />}
    </div>
  )
}
