import type { SuiteApp } from '#core/apps/suiteApps.ts'

/** An app as the launcher knows it. */
export interface LauncherApp {
  id: string
  name: string
  description?: string
  /** Further words under which people look for it. */
  keywords?: string[]
}

/** The tabs that have a list of apps of their own. */
export type CatalogueTab = 'all' | 'core' | 'tentra' | 'production' | 'superadmin'
export type LauncherTab = CatalogueTab | 'folders'
export type Catalogue = Record<CatalogueTab, LauncherApp[]>

export const LAUNCHER_TABS: { key: CatalogueTab; label: string }[] = [
  { key: 'all', label: 'All' },
  { key: 'core', label: 'Core' },
  { key: 'tentra', label: 'Tentra' },
  { key: 'production', label: 'Prod' },
]

const toLauncherApp = ({ id, title, description, keywords = [], category }: SuiteApp) => ({
  id,
  name: title,
  description,
  keywords: [...keywords, category],
})

/**
 * The apps that exist, in the suite's order; those without a place in it follow, settings last.
 * Apps for administrators are shown to no one else.
 */
export function buildCatalogue(
  apps: readonly SuiteApp[],
  order: readonly string[],
  isSuperAdmin: boolean,
): Catalogue {
  const places = new Map(order.map((id, i) => [id, i]))
  const placeOf = ({ id, category }: SuiteApp) =>
    places.get(id) ?? order.length + (category === 'Settings' ? 1 : 0)
  const offered = apps
    .filter((app) => isSuperAdmin || app.launcherTab !== 'superadmin')
    .sort((a, b) => placeOf(a) - placeOf(b))
  const behind = (tab: SuiteApp['launcherTab']) =>
    offered.filter(({ launcherTab = 'core' }) => launcherTab === tab).map(toLauncherApp)
  return {
    all: offered.map(toLauncherApp),
    core: behind('core'),
    tentra: behind('tentra'),
    production: behind('production'),
    superadmin: behind('superadmin'),
  }
}
