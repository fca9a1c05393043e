type Entry = { phx_ref: string; phx_ref_prev?: string } & Record<string, unknown>
type Entries = Record<string, { metas: Entry[] }>

export interface PresenceDiff {
  joins: Entries
  leaves: Entries
}

/** Who is in a channel, as each page describes its user. */
export class Presence {
  readonly #present = new Map<object, { key: string; entry: Entry }>()
  #count = 0

  /** Everyone by their key; a person with two windows has two entries. */
  state(): Entries {
    const state: Entries = Object.create(null)
    for (const { key, entry } of this.#present.values()) {
      state[key] ??= { metas: [] }
      state[key].metas.push(entry)
    }
    return state
  }

  track(member: object, key: string, facts: Record<string, unknown>): PresenceDiff {
    const before = this.#present.get(member)?.entry
    const entry: Entry = { ...facts, phx_ref: String(++this.#count) }
    if (before) entry.phx_ref_prev = before.phx_ref
    this.#present.set(member, { key, entry })
    return {
      joins: { [key]: { metas: [entry] } },
      leaves: before ? { [key]: { metas: [before] } } : {},
    }
  }

  untrack(member: object): PresenceDiff | undefined {
    const before = this.#present.get(member)
    if (!before) return undefined
    this.#present.delete(member)
    return { joins: {}, leaves: { [before.key]: { metas: [before.entry] } } }
  }
}
