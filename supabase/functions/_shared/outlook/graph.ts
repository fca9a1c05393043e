import { setTimeout as pause } from 'node:timers/promises'
import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

const mostTries = 4
const mostRows = 5000

/** Somebody's calendar and address book, as their own key opens them. */
export function openGraph(host: FunctionHost, token: string) {
  const server = host.env('MICROSOFT_GRAPH_SERVER') || 'https://graph.microsoft.com/v1.0'

  async function call(address: string, method = 'GET', body?: object): Promise<JsonObject> {
    for (let tries = 1; ; tries += 1) {
      const response = await outgoingFetch(host, address, {
        method,
        headers: {
          authorization: `Bearer ${token}`,
          accept: 'application/json',
          prefer: 'outlook.timezone="UTC", outlook.body-content-type="text"',
          ...(body && { 'content-type': 'application/json' }),
        },
        ...(body && { body: JSON.stringify(body) }),
      })
      const answer = readObject(await response.json().catch(() => undefined))
      if (response.ok) return answer
      if ([429, 503, 504].includes(response.status) && tries < mostTries) {
        await pause(Math.min(Number(response.headers.get('retry-after')) || tries, 10) * 1000)
        continue
      }
      const reason = readText(readObject(answer.error).message, '')
      throw new Refusal(
        response.status === 404 ? 404 : 502,
        'provider_failed',
        reason || `Outlook answered ${response.status}.`,
      )
    }
  }

  return {
    /** All rows of a list, page after page. */
    async list(path: string): Promise<JsonObject[]> {
      const rows: JsonObject[] = []
      for (let next = `${server}/${path}`; next && rows.length < mostRows; ) {
        const answer = await call(next)
        // Something on the way answered instead: that isn't an empty list.
        if (!Array.isArray(answer.value))
          throw new Refusal(502, 'provider_failed', 'Outlook’s answer can’t be read.')
        rows.push(...readList(answer.value).filter(isObject))
        next = readText(answer['@odata.nextLink'], '')
        // The key goes to nobody else.
        if (next && URL.parse(next)?.origin !== new URL(server).origin) next = ''
      }
      return rows
    },
    get: (path: string) => call(`${server}/${path}`),
    post: (path: string, body: object) => call(`${server}/${path}`, 'POST', body),
    patch: (path: string, body: object) => call(`${server}/${path}`, 'PATCH', body),
  }
}
export type Graph = ReturnType<typeof openGraph>
