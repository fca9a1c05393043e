import type { SuiteApp } from '#core/apps/suiteApps.ts'

/** Every folder in `apps/` with an `app.ts` is an app of the suite. */
const modules = import.meta.glob<SuiteApp>('./apps/*/app.ts', { eager: true, import: 'default' })

export const apps: readonly SuiteApp[] = Object.values(modules)
