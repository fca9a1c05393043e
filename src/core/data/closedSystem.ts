import { useSyncExternalStore } from 'react'
import { readObject, readText } from '#lib/read.ts'

/** How long the page waits before it looks again whether the system is open. */
const pause = 3000

let message: string | undefined
const listeners = new Set<() => void>()

function tell(next: string | undefined) {
  if (next === message) return
  message = next
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** What people are told while the system is closed for maintenance. */
export const useClosedMessage = (): string | undefined =>
  useSyncExternalStore(subscribe, () => message)

async function closedMessageOf(response: Response): Promise<string | undefined> {
  if (response.status !== 503) return undefined
  const body = readObject(
    await response
      .clone()
      .json()
      .catch(() => undefined),
  )
  return body.code === 'PT503' ? readText(body.message, 'Closed for maintenance.') : undefined
}

/** Ends when the system is open again. One for all requests that wait. */
let opening: Promise<void> | undefined

async function lookUntilOpen(look: () => Promise<Response>): Promise<void> {
  for (;;) {
    await new Promise((done) => setTimeout(done, pause))
    // Without a connection nobody knows.
    const response = await look().catch(() => undefined)
    if (response && (await closedMessageOf(response)) === undefined) break
  }
  opening = undefined
  tell(undefined)
}

interface Waiting {
  /** Told whether it was refused before, since hours may have passed. */
  send: (isAgain: boolean) => Promise<Response>
  /** Any request that changes nothing. */
  look: () => Promise<Response>
  stop?: AbortSignal | null
}

/**
 * Sends a request, and again once the system is open if it is closed for maintenance. So what people type is saved
 * after all, and their page stays as it is.
 */
export async function sendWhenOpen({ send, look, stop }: Waiting): Promise<Response> {
  for (let isAgain = false; ; isAgain = true) {
    const response = await send(isAgain)
    const closed = await closedMessageOf(response)
    if (closed === undefined) return response
    tell(closed)
    opening ??= lookUntilOpen(look)
    await Promise.race([opening, ...(stop ? [aborted(stop)] : [])])
  }
}

const aborted = (stop: AbortSignal) =>
  new Promise<never>((_, fail) => {
    if (stop.aborted) fail(stop.reason)
    stop.addEventListener('abort', () => fail(stop.reason), { once: true })
  })
