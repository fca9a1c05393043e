import { setTimeout as pause } from 'node:timers/promises'
import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { outgoingFetch } from '../_shared/outgoing/outgoingFetch.ts'
import { Refusal } from '../_shared/reply.ts'

/** The form of the answers that `columns.ts` reads. */
const version = '2022-06-28'
const pageSize = 100
/** More would take longer than a request may. */
const mostPages = 10_000
const mostTries = 4

const refusals: Record<number, string> = {
  401: 'Notion refused the token. An admin can set a new one.',
  403: 'Notion doesn’t let the integration read this database.',
  404: 'Notion doesn’t show this database to the integration. Share it there first.',
}

/** Notion as one workspace's integration sees it. */
export function openNotion(host: FunctionHost, token: string) {
  const server = host.env('NOTION_SERVER') || 'https://api.notion.com'

  async function call(path: string, body?: object): Promise<JsonObject> {
    for (let tries = 1; ; tries++) {
      const response = await outgoingFetch(host, `${server}/v1/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: {
          authorization: `Bearer ${token}`,
          'notion-version': version,
          'content-type': 'application/json',
        },
        ...(body && { body: JSON.stringify(body) }),
      })
      const answer = readObject(await response.json().catch(() => undefined))
      if (response.ok) return answer
      if (response.status === 429 && tries < mostTries) {
        const seconds = Number(response.headers.get('retry-after')) || 1
        await pause(Math.min(seconds, 10) * 1000)
        continue
      }
      const reason = refusals[response.status] ?? readText(answer.message, '')
      throw new Refusal(502, 'notion_failed', reason || `Notion answered ${response.status}.`)
    }
  }

  return {
    /** The columns by their names. */
    readColumns: async (databaseId: string): Promise<JsonObject[]> =>
      Object.values(readObject((await call(`databases/${databaseId}`)).properties)).filter(
        isObject,
      ),

    /** Its rows, or those that were changed since a moment. */
    async readPages(databaseId: string, since?: string): Promise<JsonObject[]> {
      const filter = since && {
        timestamp: 'last_edited_time',
        last_edited_time: { on_or_after: since },
      }
      const pages: JsonObject[] = []
      for (let cursor: string | undefined; ; ) {
        const answer = await call(`databases/${databaseId}/query`, {
          page_size: pageSize,
          ...(filter && { filter }),
          ...(cursor && { start_cursor: cursor }),
        })
        pages.push(...readList(answer.results).filter(isObject))
        cursor = readText(answer.next_cursor, '')
        if (answer.has_more !== true || !cursor) return pages
        if (pages.length >= mostPages) {
          throw new Refusal(
            422,
            'too_long',
            `Tables with more than ${mostPages.toLocaleString('en')} rows can’t be synced from Notion.`,
          )
        }
      }
    },
  }
}
