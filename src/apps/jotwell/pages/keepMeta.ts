import type { PageTree } from './usePageTree.ts'

export type MetaField = 'title' | 'description'
export type MetaSaveStatus = 'idle' | 'dirty' | 'saving' | 'saved' | 'error'
export interface MetaState {
  title: string
  description: string
  metaSaveStatus: MetaSaveStatus
}

type Tree = Pick<
  PageTree,
  'updatePage' | 'updatePageLocal' | 'setActivelyEditing' | 'clearActiveEditing'
> & {
  /** What is stored by now. */
  readLines: (pageId: string) => Promise<Record<MetaField, string | null> | null>
}

const pause = 500
const retries = [2000, 5000, 10_000, 30_000]

/** As the page stores it: a title is never empty, and an empty description is none. */
const stored = (field: MetaField, text: string) => text || (field === 'title' ? 'Untitled' : null)

/**
 * Keeps a page's title and description stored while they are typed. What can't be saved stays as
 * typed and is tried again, also after the page was left.
 */
export function keepMeta(
  pageId: string,
  first: Record<MetaField, string>,
  tree: Tree,
  onChange: (state: MetaState) => void,
  /** Somebody else wrote there while nothing could be stored here: theirs stands, and this was typed. */
  onGivenWay: (field: MetaField, typed: string) => void,
) {
  const typed = { ...first }
  const sent = { ...first }
  const received = { ...first }
  const kept = { ...first }
  /** What was on its way when the connection broke may have arrived. */
  const tried: Record<MetaField, string[]> = { title: [], description: [] }
  const pending = new Set<MetaField>()
  const timers: Partial<Record<MetaField | 'idle', ReturnType<typeof setTimeout>>> = {}
  let status: MetaSaveStatus = 'idle'
  let failures = 0
  let isGone = false

  const show = (next: MetaSaveStatus) => {
    status = next
    if (!isGone) onChange({ ...typed, metaSaveStatus: status })
  }
  const settle = (field: MetaField) => {
    pending.delete(field)
    tree.clearActiveEditing(field)
  }
  function end(error: unknown) {
    if (error) return show('error')
    if (status === 'dirty') return
    show('saved')
    clearTimeout(timers.idle)
    timers.idle = setTimeout(() => status === 'saved' && show('idle'), 2000)
  }

  /** A laptop may come back after a day. */
  async function giveWay(fields: readonly MetaField[]) {
    const found = await tree.readLines(pageId).catch(() => null)
    for (const field of found ? fields : []) {
      const theirs = found![field]
      const own = [kept[field], typed[field], ...tried[field]]
      if (own.some((text) => stored(field, text) === theirs)) continue
      const mine = typed[field]
      for (const each of [typed, sent, received, kept]) each[field] = theirs ?? ''
      tried[field] = []
      failures = 0
      tree.updatePageLocal(pageId, { [field]: theirs })
      onGivenWay(field, mine)
    }
  }

  async function save(fields: readonly MetaField[]) {
    for (const field of fields) clearTimeout(timers[field])
    if (failures > 0) await giveWay(fields)
    const carried = fields.filter((field) => typed[field] !== sent[field])
    for (const field of fields) if (!carried.includes(field)) settle(field)
    if (carried.length === 0) return end(undefined)
    const before = { ...sent }
    for (const field of carried) {
      sent[field] = typed[field]
      tried[field].push(typed[field])
    }
    const values = { ...sent }
    show('saving')
    const changes = Object.fromEntries(carried.map((field) => [field, stored(field, typed[field])]))
    const { error } = await tree
      .updatePage(pageId, changes)
      .catch((cause: Error) => ({ error: cause }))
    for (const field of carried) {
      if (error) {
        // Not sent after all, unless a later save took it along.
        if (sent[field] === values[field]) sent[field] = before[field]
        continue
      }
      kept[field] = values[field]
      tried[field] = []
      if (typed[field] === values[field]) settle(field)
    }
    failures = error ? failures + 1 : 0
    const isRefused = error && 'kind' in error && error.kind === 'refused'
    if (error && !isRefused) {
      const again = retries[Math.min(failures, retries.length) - 1]
      for (const field of carried) {
        clearTimeout(timers[field])
        timers[field] = setTimeout(() => void save([field]), again)
      }
    }
    end(error)
  }

  return {
    change(field: MetaField, text: string) {
      typed[field] = text
      pending.add(field)
      tree.setActivelyEditing(pageId, field)
      tree.updatePageLocal(pageId, { [field]: stored(field, text) })
      show('dirty')
      clearTimeout(timers[field])
      timers[field] = setTimeout(() => void save([field]), pause)
    },
    /** Stores what is typed at once. */
    manualSave: () => {
      show('saving')
      return save(['title', 'description'])
    },
    /** Shows what others wrote, unless something is being typed here. */
    receive(values: Record<MetaField, string>) {
      if (pending.size > 0 || status === 'dirty' || status === 'saving') return
      let isNew = false
      for (const field of ['title', 'description'] as const) {
        if (values[field] === received[field]) continue
        received[field] = values[field]
        kept[field] = values[field]
        // The title that stands for an empty one is no text to put into the field.
        if (stored(field, typed[field]) === (values[field] || null)) continue
        typed[field] = values[field]
        sent[field] = values[field]
        isNew = true
      }
      if (isNew) show(status)
    },
    /** Stores what is left, without telling the screen that has gone. */
    leave() {
      isGone = true
      clearTimeout(timers.idle)
      if (pending.size > 0) void save([...pending])
    },
    come() {
      isGone = false
    },
    /** What a window that closes now would lose. */
    unsaved() {
      if (pending.size === 0) return undefined
      const valuesOf = (from: Record<MetaField, string>) =>
        Object.fromEntries([...pending].map((field) => [field, stored(field, from[field])]))
      return { values: valuesOf(typed), before: [valuesOf(kept), valuesOf(sent)] }
    },
  }
}
