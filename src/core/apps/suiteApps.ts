import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import { pageSettings } from '#core/data/pageSettings.ts'
import type { Database } from '#lib/database.generated.ts'
import type { RecordLinkProps } from './RecordLink.tsx'

export type RecordTable = keyof Database['public']['Tables']

/** What the suite knows of an app; each app's `app.ts` exports one as its default. */
export interface SuiteApp {
  id: string
  title: string
  /** One line for the launcher. */
  description: string
  /** The path that the app is mounted under, such as "/sharewick". */
  route: string
  /** Paths below the route that the app answers; an app that takes them all says "*". */
  paths?: string[]
  /** Further addresses that lead to it, each with the place below its route that it means. */
  aliases?: Record<string, string>
  icon: LucideIcon
  /** The accent of the app's icon, as a colour of the theme or a hex value. */
  color: string
  category: string
  /** Further words under which people look for it. */
  keywords?: string[]
  /** The launcher's tab that lists it beside "All": the everyday apps unless said otherwise. */
  launcherTab?: 'core' | 'tentra' | 'production' | 'superadmin'
  /**
   * What a role in the workspace opens here, for whoever gives it; an editor also has what a viewer has. Guests come
   * for single companies, or to HR alone. None for an app that keeps nothing of the workspace's.
   */
  opens?: { guest?: string; viewer?: string; editor?: string; admin?: string }
  /** Opens without an account too, on samples of its own. */
  hasSamples?: true
  load: () => Promise<{ default: ComponentType }>
  /** How other apps lead to its records, by `RecordLink`: a component for each table. */
  links?: Partial<Record<RecordTable, () => Promise<{ default: ComponentType<RecordLinkProps> }>>>
}

let registered: readonly SuiteApp[] = []

/** The apps that are also products of their own, each under a target of its name. */
const products = ['sharewick', 'fiscora']

/**
 * Told once at start by the page's entry, the only place that knows all apps. A product stands alone;
 * every other target carries all of them.
 */
export function registerApps(apps: readonly SuiteApp[]): void {
  const { target } = pageSettings()
  registered = products.includes(target) ? apps.filter(({ id }) => id === target) : apps
}

/** The apps of this page's target. */
export const suiteApps = (): readonly SuiteApp[] => registered

/** What its `app.ts` says of an app that is mounted here. */
export function appOf(id: string): SuiteApp {
  const app = registered.find((candidate) => candidate.id === id)
  if (!app) throw new Error(`There is no app "${id}" in this target`)
  return app
}

/** The app that this page is made for; none in the suite. */
export const ownApp = (): SuiteApp | undefined =>
  registered.find(({ id }) => id === pageSettings().target)

const later = globalThis.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 0))

/** Runs something in a quiet moment of the page. Answers with nothing, since an effect takes an answer for its clean-up. */
export function whenIdle(work: () => void): void {
  later(work)
}

const requested = new Set<string>()

/** Loads an app's module in a quiet moment, so that opening it is immediate. Never fails. */
export function prefetchAppModule(id: string): void {
  const app = registered.find((candidate) => candidate.id === id)
  if (!app || requested.has(id)) return
  requested.add(id)
  whenIdle(() => {
    app.load().catch(() => requested.delete(id))
  })
}
