import type { HubProgressEvent } from '#desktop/bridge.ts'

interface HubJob {
  appId: string
  /** A job can be cancelled from the moment that it asks for the signal. */
  run: (createSignal: () => AbortSignal) => Promise<void>
}

/** Runs installs and uninstalls one at a time, in the order of the requests. */
export function createJobQueue(emitProgress: (event: HubProgressEvent) => void) {
  const waiting: HubJob[] = []
  let active: { appId: string; abort?: AbortController } | undefined

  async function runNextJob(): Promise<void> {
    const job = active ? undefined : waiting.shift()
    if (!job) return
    const { appId } = job
    const current: NonNullable<typeof active> = { appId }
    active = current
    try {
      await job.run(() => {
        current.abort = new AbortController()
        return current.abort.signal
      })
    } catch (error) {
      const message = (error instanceof Error && error.message) || 'Operation failed'
      emitProgress({ appId, phase: 'error', message })
    }
    active = undefined
    runNextJob()
  }

  return {
    /** An app that already has a job gets no second one. */
    enqueue(job: HubJob): void {
      if ([active, ...waiting].some((other) => other?.appId === job.appId)) return
      waiting.push(job)
      if (active) emitProgress({ appId: job.appId, phase: 'queued' })
      runNextJob()
    },
    cancel(appId: string): boolean {
      const index = waiting.findIndex((job) => job.appId === appId)
      if (index >= 0) {
        waiting.splice(index, 1)
        emitProgress({ appId, phase: 'cancelled' })
        return true
      }
      if (active?.appId !== appId || !active.abort) return false
      active.abort.abort()
      return true
    },
  }
}
