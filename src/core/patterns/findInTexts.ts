import type { PatternWork } from './pattern.worker.ts'
import { runPatiently } from './runPatiently.ts'

/**
 * Matches an expression that somebody typed against many texts, apart from the page: a few characters can
 * make one that would take years. Gives the matches as the worker lists them, or nothing when the time is
 * over or the signal ends it. The expression needs the flag "g".
 */
export function findInTexts(
  pattern: RegExp,
  texts: readonly string[],
  options?: Parameters<typeof runPatiently>[2],
): Promise<Int32Array | undefined> {
  const worker = new Worker(new URL('./pattern.worker.ts', import.meta.url), { type: 'module' })
  const work: PatternWork = { source: pattern.source, flags: pattern.flags, texts }
  return runPatiently<Int32Array>(worker, work, options)
}
