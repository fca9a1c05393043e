import { dropCopy, partOf, readCopy, writeCopy } from './deviceCopy.ts'
import type { KeptRow } from './keptChange.ts'

/** The copy may be a moment behind: it is brought up to date when the list opens. */
const pause = 1500

/**
 * Keeps a list's copy on this device in step, writing only the parts that changed. Of several windows one writes:
 * parts from two would not fit together.
 */
export function openCopyKeeper<Row extends KeptRow>(
  name: string,
  now: () => { rows: Iterable<Row>; since: string | undefined },
) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let changed = new Set<string>()
  let isWhole = false
  let mayWrite = false
  let isOver = false
  let giveUp = () => {}
  let writing = Promise.resolve()

  const hold = () =>
    new Promise<void>((resolve) => {
      mayWrite = !isOver
      giveUp = resolve
      if (isOver) resolve()
    })
  /** Settles once it is known whether another window keeps the copy. This one goes on with it when that closes. */
  function begin(): Promise<void> {
    const lock = `kept-copy/${name}`
    return new Promise((settled) => {
      if (!navigator.locks) return settled()
      void navigator.locks.request(lock, { ifAvailable: true }, (free) => {
        if (free) {
          const held = hold()
          settled()
          return held
        }
        void navigator.locks.request(lock, () => {
          const held = hold()
          note()
          return held
        })
        settled()
      })
    })
  }

  function note(ids?: Iterable<string>) {
    if (!mayWrite) return
    if (ids) for (const id of ids) changed.add(partOf(id))
    else isWhole = true
    timer ??= setTimeout(write, pause)
  }

  function write() {
    timer = undefined
    const { rows, since } = now()
    if (!since || isOver) return
    const whole = isWhole
    const parts = new Map<string, Row[]>([...changed].map((part) => [part, []]))
    changed = new Set()
    isWhole = false
    for (const row of rows) {
      const part = partOf(row.id)
      const held = parts.get(part)
      if (held) held.push(row)
      else if (whole) parts.set(part, [row])
    }
    writing = writing.then(async () => {
      try {
        if (mayWrite) await writeCopy(name, since, parts, whole, () => isOver)
      } catch (error) {
        console.error('This device has no room for a copy of a list:', error)
        mayWrite = false
        await dropCopy(name).catch(() => {})
      }
    })
  }

  return {
    async read() {
      await begin()
      return readCopy<Row>(name)
    },
    /** Some rows changed, or the whole list. */
    note,
    drop: () => dropCopy(name),
    /** Settles when nothing is written any more. */
    end(): Promise<void> {
      isOver = true
      clearTimeout(timer)
      giveUp()
      return writing
    },
  }
}
