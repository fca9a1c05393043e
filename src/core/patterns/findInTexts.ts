import type { PatternWork } from './pattern.worker.ts'

/**
 * Matches an expression that somebody typed against many texts, apart from the page: a few characters can
 * make one that would take years. Gives the matches as the worker lists them, or nothing when the time is
 * over or the signal ends it. The expression needs the flag "g".
 */
export function findInTexts(
  pattern: RegExp,
  texts: readonly string[],
  { patience = 3000, signal }: { patience?: number; signal?: AbortSignal } = {},
): Promise<Int32Array | undefined> {
  const worker = new Worker(new URL('./pattern.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Int32Array | undefined>((resolve, reject) => {
    const timer = setTimeout(() => resolve(undefined), patience)
    signal?.addEventListener('abort', () => resolve(undefined))
    worker.onmessage = ({ data }: MessageEvent<Int32Array>) => {
      clearTimeout(timer)
      resolve(data)
    }
    worker.onerror = ({ message }) => reject(new Error(message))
    const work: PatternWork = { source: pattern.source, flags: pattern.flags, texts }
    worker.postMessage(work)
  }).finally(() => worker.terminate())
}
