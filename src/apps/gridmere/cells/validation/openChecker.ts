import type { ValidationResult } from '#lib/databases/validation.ts'
import type { CheckWork } from './check.worker.ts'

/**
 * Checks cells apart from the page, since people write expressions that can take years. Gives nothing when
 * the time is over, or when a newer check takes the place of this one.
 */
export function openChecker(patience = 3000) {
  let worker: Worker | undefined
  let end: (() => void) | undefined
  const stop = () => {
    worker?.terminate()
    worker = undefined
    end?.()
  }
  return {
    stop,
    check(work: CheckWork): Promise<ValidationResult | undefined> {
      if (end) stop()
      worker ??= new Worker(new URL('./check.worker.ts', import.meta.url), { type: 'module' })
      const used = worker
      return new Promise((resolve, reject) => {
        const settle = (result?: ValidationResult) => {
          clearTimeout(timer)
          end = undefined
          resolve(result)
        }
        const timer = setTimeout(stop, patience)
        end = settle
        used.onmessage = ({ data }: MessageEvent<ValidationResult>) => settle(data)
        used.onerror = ({ message }) => {
          settle()
          reject(new Error(message))
        }
        used.postMessage(work)
      })
    },
  }
}
