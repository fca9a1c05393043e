/*
 * Reads records from one company's Pipedrive and turns its failing answers into a Refusal. Both
 * readers handed out, one for a single record and one for a page of a list, go through the same
 * inner call, which adds the token and does the waiting and retrying.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { isObject, type JsonObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

const mostTries = 5
const pageSize = 500

/** A company's Pipedrive, as its API token opens it. */
export function openPipedrive(host: FunctionHost, token: string) {
  const server = host.env('PIPEDRIVE_SERVER') || 'https://api.pipedrive.com'

  async function call(path: string): Promise<JsonObject> {
    for (let tries = 1; ; tries += 1) {
      const response = await outgoingFetch(host, `${server}/v1/${path}`, {
        headers: { accept: 'application/json', 'x-api-token': token },
        sizeLimit: 50_000_000,
      })
      // A body that isn't JSON must not throw here: the status decides below what happens.
      const answer = readObject(await response.json().catch(() => undefined))
      if (response.ok) return answer
      // Five requests at most; the fifth failure falls through to the refusals below.
      if ((response.status === 429 || response.status >= 500) && tries < mostTries) {
        // Without a usable number of seconds in the header, the waits are 1, 2, 3 and 4 seconds.
        // None is longer than ten, whatever the header asks.
        await pause(Math.min(Number(response.headers.get('retry-after')) || tries, 10) * 1000)
        continue
      }
      if (response.status === 401 || response.status === 403) {
        throw new Refusal(401, 'token_refused', 'Pipedrive refused the token. Enter another one.')
      }
      const reason = readText(answer.error, '')
      throw new Refusal(502, 'provider_failed', reason || `Pipedrive answered ${response.status}.`)
    }
  }

  return {
    one: async (path: string) => readObject((await call(path)).data),

    /** So many records from a place on, and the place after them; none at the end. */
    async page(path: string, start = 0): Promise<{ rows: JsonObject[]; next?: number }> {
      const mark = path.includes('?') ? '&' : '?'
      const answer = await call(`${path}${mark}start=${start}&limit=${pageSize}`)
      const { pagination } = readObject(answer.additional_data)
      const { more_items_in_collection, next_start } = readObject(pagination)
      // The place has to grow: a next_start of 500 on a page read from 500 counts as the end, or a
      // caller would loop.
      const next = readNumber(next_start, start + pageSize)
      return {
        rows: readList(answer.data).filter(isObject),
        ...(more_items_in_collection === true && next > start && { next }),
      }
    },
  }
}
export type Pipedrive = ReturnType<typeof openPipedrive>
