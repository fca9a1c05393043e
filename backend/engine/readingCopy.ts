import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { logFolder } from './copyFolder.ts'
import type { Caller, TextResult } from './engine.ts'
import { openThreadedDatabase, type ThreadedDatabase } from './threadedDatabase.ts'

/** How the data are looked at and copied. */
interface Source {
  position: () => Promise<string>
  copyTo: (folder: string) => Promise<string>
}

/** A copy that nobody reads for so long is thrown away. */
const idleFor = 60_000

/**
 * A second engine on a copy of the data, for reads that take long: one waits for the other, and
 * nobody else for them. It holds everything that was written before it is asked.
 */
export function openReadingCopy(folder: string, source: Source) {
  let thread: ThreadedDatabase | undefined
  let position: string | undefined
  let last: Promise<unknown> = Promise.resolve()
  let idle: NodeJS.Timeout | undefined

  const inTurn = <T>(work: () => Promise<T>): Promise<T> => {
    clearTimeout(idle)
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }

  async function discard() {
    await thread?.kill()
    thread = undefined
    // Windows keeps a file that was just in use for a moment.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }

  /** What can't be removed now goes another time. */
  const tryToRemove = () => discard().catch(() => undefined)
  const tryToDiscard = () => inTurn(tryToRemove)

  async function current(): Promise<ThreadedDatabase> {
    if (thread && !thread.ended && (await source.position()) === position) return thread
    // What hasn't changed since the last copy stays, but for its own log.
    await thread?.kill()
    await rm(join(folder, logFolder), { recursive: true, force: true, maxRetries: 5 })
    thread = openThreadedDatabase({ folder, isCopy: true }, () => {})
    position = await source.copyTo(folder)
    // Answers when the data is open, so that opening it is no statement's delay.
    await thread.exec('select')
    return thread
  }

  return {
    /** The answer and how long it took; undefined when there is no copy to be had, as for want of room. */
    read: (
      caller: Caller,
      sql: string,
      params: (string | null)[],
      limit: number,
    ): Promise<{ result: TextResult; time: number } | undefined> =>
      inTurn(async () => {
        const copy = await current().catch(() => tryToRemove())
        if (!copy) return undefined
        const began = performance.now()
        try {
          const reading = copy.statement(caller, sql, params, { readOnly: true })
          const result = await copy.unless((_, work) => work > limit, reading)
          return { result, time: performance.now() - began }
        } finally {
          idle = setTimeout(tryToDiscard, idleFor).unref()
        }
      }),
    discard: tryToDiscard,
  }
}
