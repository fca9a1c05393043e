import { setTimeout as after } from 'node:timers/promises'
import type { Caller } from './engine.ts'

interface Party {
  waiting: (() => Promise<void>)[]
  /** How much time its work has taken, in milliseconds, on a clock that all parties share. */
  used: number
}

/** Whoever is that far ahead of the others, in milliseconds, gives them a moment: one may be about to ask the next thing. */
const farAhead = 250
const moment = 10

/** For whom something is done: each account for itself, visitors together, and the backend. */
export const partyOf = (caller?: Caller): string =>
  String(caller?.claims?.sub ?? caller?.role ?? 'backend')

/**
 * One piece of work after the other. Next comes whoever has used the least time so far, so that one account with a hundred
 * large requests holds up the others for one of them at most.
 */
export class Turns {
  readonly #parties = new Map<string, Party>()
  /** Where the clock stands: whoever comes, or comes back, begins here, with nothing saved up. */
  #now = 0
  #serving?: Promise<void>
  /** How many wait or are being served. */
  count = 0

  take<T>(party: string, work: () => Promise<T>): Promise<T> {
    const { promise, resolve, reject } = Promise.withResolvers<T>()
    const own = this.#parties.get(party) ?? { waiting: [], used: 0 }
    this.#parties.set(party, own)
    if (own.waiting.length === 0) own.used = Math.max(own.used, this.#now)
    own.waiting.push(() => work().then(resolve, reject))
    this.count += 1
    // Not at once: work that begins here could ask for more before this is known to run.
    this.#serving ??= Promise.resolve().then(() => this.#serve())
    return promise
  }

  #next(): Party | undefined {
    let next: Party | undefined
    for (const [name, party] of this.#parties) {
      if (party.waiting.length > 0) {
        if (!next || party.used < next.used) next = party
      } else if (party.used <= this.#now) this.#parties.delete(name)
    }
    return next
  }

  async #serve() {
    for (let party = this.#next(); party; party = this.#next()) {
      if (party.used - this.#now > farAhead) {
        await after(moment)
        party = this.#next()!
      }
      this.#now = Math.max(this.#now, party.used)
      const began = performance.now()
      await party.waiting.shift()!()
      party.used += performance.now() - began
      this.count -= 1
    }
    this.#serving = undefined
  }

  /** Once nobody waits any more. */
  async done() {
    await this.#serving
  }
}
