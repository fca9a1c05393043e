interface Patience {
  /** In milliseconds. */
  patience?: number
  signal?: AbortSignal
}

/**
 * Has a worker do something that may take for ever, such as a search by an expression that somebody typed. Gives its
 * answer, or nothing when the time is over or the signal ends it.
 */
export function runPatiently<Answer>(
  worker: Worker,
  work: unknown,
  { patience = 3000, signal }: Patience = {},
): Promise<Answer | undefined> {
  return new Promise<Answer | undefined>((resolve, reject) => {
    const timer = setTimeout(() => resolve(undefined), patience)
    signal?.addEventListener('abort', () => resolve(undefined))
    worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      clearTimeout(timer)
      resolve(data)
    }
    worker.onerror = ({ message }) => reject(new Error(message))
    worker.postMessage(work)
  }).finally(() => worker.terminate())
}
