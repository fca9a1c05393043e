/*
 * Looks for logos of a brand through server functions and gives back addresses with their source.
 * The candidate searches return lists to choose from and let their errors through. findBestLogo
 * instead goes through the sources in a fixed order and stops at the first answer, treating an
 * error like an empty one. Nothing is stored here.
 */
import { callFunction } from '#core/data/functions.ts'
import type { LogoSource } from './brandLogos.ts'
import { removeWhiteBackground } from './removeWhiteBackground.ts'

export interface LogoCandidate {
  url: string
  label: string
  source: LogoSource
}

const most = 12

export const faviconCandidates = async (domain: string): Promise<LogoCandidate[]> =>
  domain ? (await callFunction('emblaro-find-logos', { from: 'site', domain })).logos : []

export const searchWikipediaLogos = async (name: string): Promise<LogoCandidate[]> =>
  (await callFunction('emblaro-find-logos', { from: 'encyclopedia', name })).logos

/** Everything that the brand service has of a company. */
export async function searchBrandfetchLogos(
  domain: string,
  workspaceId: string,
): Promise<LogoCandidate[]> {
  const { brand } = await callFunction('retrivo-brand', {
    domain,
    workspace_id: workspaceId,
    force_refresh: false,
  })
  // Logos stand before icons, so the cut to 12 drops icons first: 10 logo files and 5 icon files
  // leave all 10 logos and 2 icons.
  const all = [
    ...brand.logos.map((logo) => ({ ...logo, type: logo.type || 'logo' })),
    ...brand.icons.map((icon) => ({ ...icon, type: 'icon' })),
  ]
  return all
    .flatMap(({ type, formats }) =>
      formats.map(({ src, format }) => ({
        url: src,
        label: `${type} ${format}`.trim(),
        source: 'brandfetch' as const,
      })),
    )
    .slice(0, most)
}

type Found = Pick<LogoCandidate, 'url' | 'source'> | undefined

/**
 * The address it gives is a data address when the white could be removed, and the service's own
 * address when the points could not be read.
 */
const proxied = async (domain: string): Promise<Found> => {
  const { url } = await callFunction('logo-dev-proxy', { domain })
  return { url: await removeWhiteBackground(url, 240), source: 'google' }
}

/** The first that has one: the encyclopedia, the logo service, the brand service, the website itself. */
export async function findBestLogo(
  name: string,
  domain: string,
  workspaceId: string,
): Promise<Found> {
  // Functions and not running promises, so that a later source is asked only when those before it
  // gave nothing. The article needs just the name; the other three need a domain and are added
  // only when there is one.
  const steps: (() => Promise<Found>)[] = [
    async () => (await callFunction('emblaro-find-logos', { from: 'article', name })).logos[0],
  ]
  if (domain) {
    steps.push(
      () => proxied(domain),
      async () => {
        const asked = { domain, workspace_id: workspaceId, force_refresh: false }
        const { brand } = await callFunction('retrivo-brand', asked)
        const url = brand.logo_url ?? brand.icon_url
        return url ? { url, source: 'brandfetch' } : undefined
      },
      async () =>
        (await callFunction('emblaro-find-logos', { from: 'last-resort', domain })).logos[0],
    )
  }
  for (const step of steps) {
    // One that is not set up, or has no answer, leaves it to the next.
    const found = await step().catch(() => undefined)
    if (found) return found
  }
  return undefined
}

/** The logo service's own, or else the website's icon. */
export async function fetchLogoServiceLogo(domain: string): Promise<Found> {
  // Without a domain there is nothing to ask for, so no call is made.
  if (!domain) return undefined
  return proxied(domain).catch(async () => (await faviconCandidates(domain))[1])
}
