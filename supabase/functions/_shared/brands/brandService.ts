/*
 * Keeps what a brand service knows about a domain, one row for each workspace and domain, so that
 * a repeated question costs no paid call. A request is answered from the stored row unless fresh
 * data is wanted; otherwise the service is asked, its answer reduced to logos, icons and colours,
 * and the row written. The same reader goes over the service's answer and over stored data, so
 * both come out in one shape.
 */
import type { Json } from '#lib/database.generated.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'
import { countPaidCall } from './countPaidCall.ts'

interface BrandPicture {
  type: string
  formats: { src: string; format: string }[]
}

export interface BrandDetails {
  logos: BrandPicture[]
  icons: BrandPicture[]
  colors: { hex: string; type: string }[]
}

const isAddress = (text: string) => /^https:\/\//.test(text)

const readPicture = (entry: unknown): BrandPicture => ({
  type: readText(readObject(entry).type, ''),
  formats: readList(readObject(entry).formats).flatMap((format) => {
    // A format without an https address is dropped, but its picture stays, perhaps with an empty
    // list of formats.
    const src = readText(readObject(format).src, '')
    return isAddress(src) ? [{ src, format: readText(readObject(format).format, '') }] : []
  }),
})

/** Drawings stay sharp at every size. */
const bestOf = (pictures: BrandPicture[]): string | null => {
  // The formats of all pictures are searched as one list, so an svg in the second picture wins
  // over a png in the first. Without an svg the first format is taken, and without any format the
  // result is null.
  const formats = pictures.flatMap((picture) => picture.formats)
  return (formats.find(({ format }) => format === 'svg') ?? formats[0])?.src ?? null
}

export const readDetails = (stored: unknown): BrandDetails => {
  const from = readObject(stored)
  return {
    logos: readList(from.logos).map(readPicture),
    icons: readList(from.icons).map(readPicture),
    colors: readList(from.colors).flatMap((color) => {
      // Takes "#fff" and "#1A2B3C"; a colour such as "red" or one without the # is left out
      // instead of failing the whole brand.
      const hex = readText(readObject(color).hex, '')
      return /^#[\da-f]{3,8}$/i.test(hex)
        ? [{ hex, type: readText(readObject(color).type, '') }]
        : []
    }),
  }
}

/** Asks the brand service for a company by its domain. Only with a key of one's own. */
async function askService(host: FunctionHost, person: Caller, domain: string) {
  const key = host.env('BRANDFETCH_API_KEY')
  if (!key) {
    throw new Refusal(
      503,
      'not_set_up',
      'The brand service isn’t set up. Whoever runs this system can name a key in its settings.',
    )
  }
  // Counted after the key is known to exist and before the request goes out. A missing key
  // therefore uses up nothing of the day's allowance, while a call that fails or finds no brand
  // still counts.
  await countPaidCall(host, person, 'brands')
  const server = host.env('BRANDFETCH_SERVER') || 'https://api.brandfetch.io'
  const response = await host
    .fetch(`${server}/v2/brands/${encodeURIComponent(domain)}`, {
      headers: { authorization: `Bearer ${key}` },
      signal: AbortSignal.timeout(15_000),
    })
    .catch(() => {
      // Reached when no answer came at all, including after the 15 seconds are over. An answer
      // with an error status doesn't land here and is judged below.
      throw new Refusal(502, 'service_unreachable', 'The brand service doesn’t answer.')
    })
  if (response.status === 404) {
    throw new Refusal(404, 'not_found', `The brand service doesn’t know ${domain}.`)
  }
  const answer: unknown = await response.json().catch(() => undefined)
  if (!response.ok || !isObject(answer)) {
    throw new Refusal(502, 'service_refused', `The brand service refused (${response.status}).`)
  }
  // It lists icons among the logos.
  const pictures = readDetails(answer)
  // Pictures of type "icon" move from the logos to the icons, behind those listed there already,
  // so no picture stands in both lists.
  const details: BrandDetails = {
    colors: pictures.colors,
    logos: pictures.logos.filter(({ type }) => type !== 'icon'),
    icons: [...pictures.icons, ...pictures.logos.filter(({ type }) => type === 'icon')],
  }
  return { name: readText(answer.name, ''), details }
}

/** A workspace's brand of a domain: as it is stored, or fetched and then stored. */
export async function brandOf(
  host: FunctionHost,
  person: Caller,
  workspaceId: string,
  domain: string,
  isFresh: boolean,
) {
  const rows = asService(host).from('retrivo_brands')
  if (!isFresh) {
    const held = dataOf(
      await rows.select('*').eq('workspace_id', workspaceId).eq('domain', domain).maybeSingle(),
    )
    if (held) return { brand: { ...held, ...readDetails(held.brand_data) }, cached: true }
  }
  const { name, details } = await askService(host, person, domain)
  // The conflict target makes a fresh fetch overwrite the row of this workspace and domain instead
  // of adding a second one. A brand that has only icons gets its best icon as logo_url as well,
  // and an empty name is stored as null.
  const row = dataOf(
    await rows
      .upsert(
        {
          workspace_id: workspaceId,
          domain,
          name: name || null,
          logo_url: bestOf(details.logos) ?? bestOf(details.icons),
          icon_url: bestOf(details.icons),
          brand_data: details as unknown as Json,
        },
        { onConflict: 'workspace_id,domain' },
      )
      .select()
      .single(),
  )
  return { brand: { ...row, ...details }, cached: false }
}
