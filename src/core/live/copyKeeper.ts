import { dropCopy, partOf, writeCopy } from './deviceCopy.ts'
import type { KeptRow } from './keptChange.ts'

/** The copy may be a moment behind: it is brought up to date when the list opens. */
const pause = 1500

/** Keeps a list's copy on this device in step, writing only the parts that changed. */
export function openCopyKeeper(
  name: string,
  now: () => { rows: Iterable<KeptRow>; since: string | undefined },
) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let changed = new Set<string>()
  let isWhole = false
  let writing = Promise.resolve()

  function write() {
    timer = undefined
    const { rows, since } = now()
    if (!since) return
    const whole = isWhole
    const parts = new Map<string, KeptRow[]>([...changed].map((part) => [part, []]))
    changed = new Set()
    isWhole = false
    for (const row of rows) {
      const part = partOf(row.id)
      const held = parts.get(part)
      if (held) held.push(row)
      else if (whole) parts.set(part, [row])
    }
    writing = writing
      .then(() => writeCopy(name, since, parts, whole))
      .catch((error) => {
        console.error('This device has no room for a copy of a list:', error)
        return dropCopy(name)
      })
      .catch(() => {})
  }

  return {
    /** Some rows changed, or the whole list. */
    note(ids?: Iterable<string>) {
      if (ids) for (const id of ids) changed.add(partOf(id))
      else isWhole = true
      timer ??= setTimeout(write, pause)
    },
    end: () => clearTimeout(timer),
  }
}
