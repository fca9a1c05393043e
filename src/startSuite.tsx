import type { Root } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { registerApps } from '#core/apps/suiteApps.ts'
import { connect } from '#core/data/client.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { loadNewBuild } from '#core/start/loadNewBuild.ts'
import { openSuiteIfMeant } from '#core/start/openSuiteIfMeant.ts'
import { resetCachesOnNewVersion } from '#core/start/resetCachesOnNewVersion.ts'
import { AppProviders } from './AppProviders.tsx'
import { AppRoutes } from './AppRoutes.tsx'
import { bringPlace } from './bringPlace.ts'
import { apps } from './registry.ts'

/** Opens the product of this page for people with an account. */
export function startSuite(root: Root): void {
  void resetCachesOnNewVersion()
  addEventListener('vite:preloadError', loadNewBuild)
  if (pageSettings().target === 'hub') {
    // The hub only installs the others: it needs no backend, no session and no routes.
    import('#apps/hub/HubApp.tsx').then(({ HubApp }) => root.render(<HubApp />))
    return
  }
  openSuiteIfMeant(apps)
  connect()
  // Not needed for the first screen.
  void import('#core/live/openLists.ts').then(({ followSession }) => followSession())
  registerApps(apps)
  // Whoever shows it tells of a failure.
  if (userOnDevice()) bringPlace(location.pathname).catch(() => {})
  root.render(
    <BrowserRouter>
      <AppProviders>
        <AppRoutes />
      </AppProviders>
    </BrowserRouter>,
  )
}
