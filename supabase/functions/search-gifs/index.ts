import { z } from 'zod'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { outgoingFetch } from '../_shared/outgoing/outgoingFetch.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  query: z.string().trim().min(1).max(200),
  limit: z.number().int().min(1).max(50).default(20),
})

/** The first of the forms in which a service has a picture. */
const addressOf = (item: Record<string, unknown>, forms: readonly string[]) => {
  const media = readObject(item.media_formats)
  const found = forms.map((form) => readText(readObject(media[form]).url, '')).find(Boolean)
  return found?.startsWith('https://') ? found : undefined
}

/** Finds moving pictures. The service learns what is searched for, and not who searches. */
export default async function searchGifs(request: Request, host: FunctionHost) {
  await caller(request, host)
  const { query, limit } = await readBody(request, body)
  const key = host.env('KLIPY_API_KEY')
  if (!key) throw new Refusal(503, 'not_configured', 'No service for GIFs is set up.')
  const server = host.env('KLIPY_API_URL') ?? 'https://api.klipy.com/v2'
  const asked = new URLSearchParams({ key, q: query, limit: `${limit}`, contentfilter: 'high' })
  const response = await outgoingFetch(host, `${server}/search?${asked}`, { timeLimit: 10_000 })
  if (!response.ok) throw new Refusal(502, 'service_failed', 'The service for GIFs doesn’t answer.')
  const answer = readObject(await response.json().catch(() => undefined))
  const results = readList(answer.results).flatMap((item, i) => {
    if (!isObject(item)) return []
    const url = addressOf(item, ['mediumgif', 'gif'])
    const preview = addressOf(item, ['tinygif', 'nanogif', 'gif'])
    return url && preview ? [{ id: readText(item.id, `${i}`), url, preview }] : []
  })
  return reply({ results })
}
