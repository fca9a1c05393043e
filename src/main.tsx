import './core/theme/styles.css'
import { createRoot } from 'react-dom/client'
import { BrowserRouter } from 'react-router'
import { registerApps } from '#core/apps/suiteApps.ts'
import { connect } from '#core/data/client.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { resetCachesOnNewVersion } from '#core/start/resetCachesOnNewVersion.ts'
import { AppProviders } from './AppProviders.tsx'
import { AppRoutes } from './AppRoutes.tsx'
import { apps } from './registry.ts'

void resetCachesOnNewVersion()
connect()
registerApps(apps)

createRoot(document.getElementById('root')!).render(
  <BrowserRouter>
    <AppProviders>
      <AppRoutes target={pageSettings().target ?? 'sharewick'} />
    </AppProviders>
  </BrowserRouter>,
)
