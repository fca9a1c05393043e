import { History, Star } from 'lucide-react'
import type { AppLauncherState } from '#core/launcher/AppLauncherProvider.tsx'
import { AppList } from './AppList.tsx'
import { CloudSync } from './CloudSync.tsx'
import { Folders } from './Folders.tsx'
import { SavedPresets } from './SavedPresets.tsx'

/** Everything that the launcher keeps for its user. */
export function DataPanel(launcher: AppLauncherState) {
  return (
    <>
      <CloudSync {...launcher} />
      <AppList
        icon={Star}
        title="Favorites"
        apps={launcher.favoriteApps}
        hint="Add them in the launcher, with the menu on each app"
        onClear={launcher.clearFavorites}
      />
      <AppList
        icon={History}
        title="Recent Apps"
        apps={launcher.recentApps}
        hint="What you opened last"
        onClear={launcher.clearRecents}
      />
      <Folders {...launcher} />
      <SavedPresets {...launcher} />
    </>
  )
}
