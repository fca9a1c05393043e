import type { HubCatalog } from '#desktop/hub/shared/catalog.ts'
import { makerDomain, releaseOrigin } from '#desktop/origins.ts'
import { isObject } from '#lib/read.ts'

export const CATALOG_URL = `${releaseOrigin}/apps.json`
export const CATALOG_CACHE_MS = 60_000

export type FetchCatalog = (forceRefresh?: boolean) => Promise<HubCatalog>

/** Reads the maker's catalog, at most once a minute unless a fresh one is asked for. */
export function createCatalog(request: typeof fetch): FetchCatalog {
  let cached: { catalog: HubCatalog; time: number } | undefined

  return async function fetchCatalog(forceRefresh = false) {
    if (!forceRefresh && cached && Date.now() - cached.time < CATALOG_CACHE_MS) {
      return cached.catalog
    }
    const response = await request(CATALOG_URL, { cache: 'no-store' })
    if (!response.ok) throw new Error(`Catalog request failed with status ${response.status}`)
    const body: unknown = await response.json()
    const catalog = Array.isArray(body) ? { apps: body } : body
    if (!isObject(catalog) || !Array.isArray(catalog.apps)) {
      throw new Error('Catalog response is missing the apps list')
    }
    cached = { catalog: catalog as HubCatalog, time: Date.now() }
    return cached.catalog
  }
}

/** Whether an address may be downloaded from and run, or opened: https, on the maker's own domain. */
export function isMakerAddress(address: string): boolean {
  const url = URL.parse(address)
  if (url?.protocol !== 'https:') return false
  return url.hostname === makerDomain || url.hostname.endsWith(`.${makerDomain}`)
}
