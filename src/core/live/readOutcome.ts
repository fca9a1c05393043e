/*
 * Turns the untyped answer of a server function into an Outcome, with the disputed fields in a map
 * by row id.
 */
import { readList, readObject } from '#lib/read.ts'
import type { Fields, Outcome } from './keptChange.ts'

/** What the server functions say of a change. */
export function readOutcome(answer: unknown): Outcome {
  const { disputed, gone, stayed } = readObject(answer)
  return {
    disputed: new Map(Object.entries(readObject(disputed) as Record<string, Fields>)),
    gone: readList(gone) as string[],
    stayed: readList(stayed) as string[],
  }
}
