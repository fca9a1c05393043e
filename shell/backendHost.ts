/**
 * Runs the embedded backend in a process of its own, where a long query freezes no window. All products
 * of the suite share one backend: the first runs it, the others stand by and take over when it ends.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { type BackendOptions, startOrJoinBackend } from '#backend/startBackend.ts'
import { explainFailure } from './explainFailure.ts'

const options: BackendOptions = JSON.parse(process.argv[2] ?? '{}')
let end = async () => {}

async function host(): Promise<void> {
  for (;;) {
    const backend = await startOrJoinBackend(options)
    const { url, anonKey, publicUrl } = backend
    process.send?.({ url, anonKey, publicUrl })
    end = backend.close
    // Only the process that runs the backend knows this key.
    if (backend.serviceKey) return
    while (await answers(url)) await pause(1000)
  }
}

const answers = (url: string) =>
  fetch(`${url}/health`, { signal: AbortSignal.timeout(10_000) }).then(
    () => true,
    () => false,
  )

// Ctrl+C, a closed terminal and a service manager reach all processes at once; this one ends in good
// order after its shell.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {})
process.once('disconnect', () => end().finally(() => process.exit()))

host().catch((error) => {
  process.send?.({ error: explainFailure(error) }, () => process.exit(1))
})
