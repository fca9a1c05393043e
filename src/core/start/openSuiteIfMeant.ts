import type { SuiteApp } from '#core/apps/suiteApps.ts'
import { pageSettings } from '#core/data/pageSettings.ts'

const key = 'orvane-suite-here'

/**
 * Links of all products lead to the one page that their backend serves, which is that of whichever product runs it.
 * Who comes by a link to the suite, or to an app that this product lacks, has the suite in this browser from then on:
 * it holds the others.
 */
export function openSuiteIfMeant(apps: readonly SuiteApp[]): void {
  const served = globalThis.__SHAREWICK__
  if (!served?.isShared) return
  const { target } = pageSettings()
  const { pathname, search } = location
  const isBelow = (route: string) => `${pathname}/`.startsWith(`${route}/`)
  const isElsewhere = apps.some(
    ({ id, route, aliases = {} }) =>
      id !== target && [route, ...Object.keys(aliases)].some(isBelow),
  )
  const isAsked = new URLSearchParams(search).get('product') === 'orvane'
  if (isAsked || (target !== 'orvane' && isElsewhere)) localStorage.setItem(key, 'true')
  if (localStorage.getItem(key)) globalThis.__SHAREWICK__ = { ...served, target: 'orvane' }
}
