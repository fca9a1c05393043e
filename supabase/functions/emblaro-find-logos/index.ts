/*
 * Offers addresses where a brand's logo may be found, from one source for each request. For a site
 * they are put together from the domain without asking anybody; for the encyclopedia and the
 * article, MediaWiki's interface is queried through one helper that turns its failures into a 502.
 * The last resort probes one of the site's addresses and otherwise gives another. Since each
 * source is a request of its own, the page decides which to try and in what order.
 */
import { z } from 'zod'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { publicDomain } from '../_shared/brands/publicDomain.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const name = z.string().trim().min(1).max(100)

export const body = z.discriminatedUnion('from', [
  z.object({ from: z.literal('site'), domain: publicDomain }),
  z.object({ from: z.literal('encyclopedia'), name }),
  z.object({ from: z.literal('article'), name }),
  z.object({ from: z.literal('last-resort'), domain: publicDomain }),
])

export interface LogoCandidate {
  url: string
  /** Shown with it. */
  label: string
  source: 'wikipedia' | 'google'
}

/** Addresses of a brand's logo, without a key of anyone: from its site's icons or the encyclopedia. */
export default async function findLogos(request: Request, host: FunctionHost) {
  await caller(request, host)
  const asked = await readBody(request, body)
  switch (asked.from) {
    case 'site':
      return reply({ logos: siteIcons(host, asked.domain) })
    case 'encyclopedia':
      return reply({ logos: await searchEncyclopedia(host, asked.name) })
    case 'article':
      return reply({ logos: await articleImage(host, asked.name) })
    case 'last-resort':
      return reply({ logos: [await lastResort(host, asked.domain)] })
  }
}

const google = (url: string, label: string): LogoCandidate => ({ url, label, source: 'google' })

/**
 * Each server can be replaced through the environment. With || instead of ??, a variable that is
 * set but empty also falls back to the public address.
 */
const addresses = (host: FunctionHost) => ({
  favicons: host.env('FAVICON_SERVER') || 'https://www.google.com',
  faviconsV2: host.env('FAVICON_V2_SERVER') || 'https://t0.gstatic.com',
  logoKit: host.env('LOGOKIT_SERVER') || 'https://img.logokit.com',
  siteIcons: host.env('SITE_ICON_SERVER') || 'https://icons.duckduckgo.com',
})

export function siteIcons(host: FunctionHost, domain: string): LogoCandidate[] {
  const { favicons, faviconsV2, logoKit, siteIcons } = addresses(host)
  const favicon = (size: number) => `${favicons}/s2/favicons?domain=${domain}&sz=${size}`
  const v2 = new URLSearchParams({
    client: 'SOCIAL',
    type: 'FAVICON',
    fallback_opts: 'TYPE,SIZE,URL',
    url: `https://${domain}`,
    size: '256',
  })
  // The order counts: lastResort takes the third and fourth entry by position, so a new one
  // belongs after those.
  return [
    google(favicon(128), 'Google 128px'),
    google(`${faviconsV2}/faviconV2?${v2}`, 'Google V2 256px'),
    google(`${logoKit}/${domain}`, 'LogoKit'),
    google(`${siteIcons}/ip3/${domain}.ico`, 'DuckDuckGo'),
    google(favicon(64), 'Google 64px'),
  ]
}

/** The pages in an answer of the encyclopedia's action interface. */
async function askEncyclopedia(
  host: FunctionHost,
  query: Record<string, string>,
  timeLimit = 10_000,
) {
  const server = host.env('WIKIPEDIA_SERVER') || 'https://en.wikipedia.org'
  const text = new URLSearchParams({ action: 'query', format: 'json', origin: '*', ...query })
  // A network error or a timeout becomes undefined here, and so does a body that isn't JSON on the
  // next step. Both then meet the same 502 as an answer with an error status.
  const response = await host
    .fetch(`${server}/w/api.php?${text}`, { signal: AbortSignal.timeout(timeLimit) })
    .catch(() => undefined)
  const answer: unknown = await response?.json().catch(() => undefined)
  if (!response?.ok || !isObject(answer)) {
    throw new Refusal(502, 'service_unreachable', 'The encyclopedia doesn’t answer.')
  }
  const found = readObject(answer.query)
  // MediaWiki keys the pages by their id, so their values make the list. A search puts its hits
  // under search instead, which is handed on unread.
  return { pages: Object.values(readObject(found.pages)).map(readObject), search: found.search }
}

/**
 * The ending has to close the address: one that ends in "Acme.SVG" passes, one that ends in
 * "Acme.svg?width=200" doesn't.
 */
const isPicture = (url: string) => /^https?:\/\//.test(url) && /\.(png|svg|jpe?g|webp)$/i.test(url)

/**
 * Sends its requests one after the other: one for the article, one for the search and one for each
 * of up to five hits, so seven at most, each with a limit of 10 seconds. If one of them fails, the
 * whole search fails and what was already found is lost.
 */
async function searchEncyclopedia(host: FunctionHost, name: string): Promise<LogoCandidate[]> {
  const logos: LogoCandidate[] = []
  const add = (url: string, label: string) => logos.push({ url, label, source: 'wikipedia' })

  const article = { titles: name, prop: 'pageimages', pithumbsize: '200' }
  for (const page of (await askEncyclopedia(host, article)).pages) {
    const url = readText(readObject(page.thumbnail).source, '')
    if (url) add(url, 'Wikipedia thumbnail')
  }
  // Namespace 6 holds files in MediaWiki, so the hits have titles such as "File:Acme logo.svg".
  // The prefix is cut off for the label.
  const files = { list: 'search', srsearch: `${name} logo`, srnamespace: '6', srlimit: '6' }
  const hits = readList((await askEncyclopedia(host, files)).search).slice(0, 5)
  for (const hit of hits) {
    const title = readText(readObject(hit).title, '')
    const { pages } = await askEncyclopedia(host, {
      titles: title,
      prop: 'imageinfo',
      iiprop: 'url|thumburl',
      iiurlwidth: '128',
    })
    for (const page of pages) {
      const url = readText(readObject(readList(page.imageinfo)[0]).url, '')
      // Files are found by name, so a hit may also be a document or a sound.
      if (isPicture(url)) add(url, title.replace(/^File:/, ''))
    }
  }
  return logos.slice(0, 12)
}

/** The article's own picture, where it is a drawing or a cut-out and no photograph. */
async function articleImage(host: FunctionHost, name: string): Promise<LogoCandidate[]> {
  const query = { titles: name, prop: 'pageimages', piprop: 'original' }
  const { pages } = await askEncyclopedia(host, query, 6000)
  const url = readText(readObject(pages[0]?.original).source, '')
  // An article without a picture leaves the address empty, which fails the test and gives an empty
  // list instead of an error.
  return isLogoImageUrl(url) ? [{ url, label: 'Wikipedia', source: 'wikipedia' }] : []
}

/**
 * Unlike isPicture, this looks for the ending anywhere in the address, so a query after it does no
 * harm. A JPEG ending anywhere rules the address out: "Acme.svg.png" passes, "Acme.jpg.webp"
 * doesn't.
 */
export const isLogoImageUrl = (url: string): boolean =>
  !/\.jpe?g/i.test(url) && /\.(svg|png|webp)/i.test(url)

async function lastResort(host: FunctionHost, domain: string): Promise<LogoCandidate> {
  const [, , logoKit, siteIcon] = siteIcons(host, domain)
  const probe = await host
    .fetch(logoKit!.url, { method: 'HEAD', signal: AbortSignal.timeout(3000) })
    .catch(() => undefined)
  const isThere = probe?.ok && probe.headers.get('content-type')?.startsWith('image/')
  // A probe that fails, takes over 3 seconds or finds no image leads to the other address, which
  // is returned without a probe of its own.
  return isThere ? logoKit! : siteIcon!
}
