import { z } from 'zod'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const prefix = z.string().regex(/^[a-z\d]+(-[a-z\d]+)*$/)
const name = z.string().regex(/^[a-z\d]+(-[a-z\d]+)*$/)

export const body = z.discriminatedUnion('ask', [
  z.object({ ask: z.literal('collections') }),
  z.object({ ask: z.literal('names'), prefix }),
  z.object({ ask: z.literal('drawings'), prefix, names: z.array(name).min(1).max(60) }),
])

/** Icons beyond those that come along, from a service that the settings name. It learns nothing of who asks. */
export default async function furtherIcons(request: Request, host: FunctionHost) {
  await caller(request, host)
  const asked = await readBody(request, body)
  switch (asked.ask) {
    case 'collections':
      return reply({ collections: await listCollections(host) })
    case 'names':
      return reply({ names: await listNames(host, asked.prefix) })
    case 'drawings':
      return reply({ drawings: await readDrawings(host, asked.prefix, asked.names) })
  }
}

async function ask(host: FunctionHost, path: string): Promise<Record<string, unknown>> {
  const server = host.env('ICON_SERVER')
  if (!server) throw new Refusal(503, 'not_set_up', 'No service for further icons is set up.')
  const response = await host
    .fetch(server.replace(/\/$/, '') + path, { signal: AbortSignal.timeout(10_000) })
    .catch(() => undefined)
  const answer: unknown = await response?.json().catch(() => undefined)
  if (!response?.ok || !isObject(answer)) {
    throw new Refusal(502, 'service_unreachable', 'The service for further icons doesn’t answer.')
  }
  return answer
}

async function listCollections(host: FunctionHost) {
  // What came along is all there is, then.
  if (!host.env('ICON_SERVER')) return []
  return Object.entries(await ask(host, '/collections')).map(([id, about]) => ({
    id,
    name: readText(readObject(about).name, id),
    count: readNumber(readObject(about).total, 0),
  }))
}

/** Each name once, as they stand in the collection and its categories. */
async function listNames(host: FunctionHost, prefix: string): Promise<string[]> {
  const { uncategorized, categories } = await ask(host, `/collection?prefix=${prefix}`)
  const lists = [uncategorized, ...Object.values(readObject(categories))]
  return [...new Set(lists.flatMap(readList).filter((each) => name.safeParse(each).success))].map(
    String,
  )
}

async function readDrawings(host: FunctionHost, prefix: string, names: readonly string[]) {
  const set = await ask(host, `/${prefix}.json?icons=${names.join()}`)
  const icons = readObject(set.icons)
  return names.flatMap((each) => {
    const icon = readObject(Object.hasOwn(icons, each) ? icons[each] : undefined)
    const shapes = readText(icon.body, '')
    const [width, height] = (['width', 'height'] as const).map((side) =>
      readNumber(icon[side], readNumber(set[side], 16)),
    )
    const box = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`
    return shapes
      ? [{ name: each, svg: `<svg xmlns="http://www.w3.org/2000/svg" ${box}>${shapes}</svg>` }]
      : []
  })
}
