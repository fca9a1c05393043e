import { setTimeout as pause } from 'node:timers/promises'

/** The development server often starts together with the shell; after 30 s the load goes ahead anyway. */
export async function waitForDevServer(url: string): Promise<void> {
  const end = Date.now() + 30_000
  while (Date.now() < end) {
    const response = await fetch(url, {
      method: 'HEAD',
      signal: AbortSignal.timeout(end - Date.now()),
    }).catch(() => undefined)
    if (response?.ok || response?.status === 404) return
    await pause(500)
  }
}
