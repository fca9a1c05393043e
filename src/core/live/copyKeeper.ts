import {
  dropCopy,
  firstOf,
  partOf,
  readAnswer,
  readCopy,
  writeAnswer,
  writeCopy,
} from './deviceCopy.ts'
import type { KeptRow } from './keptChange.ts'

/** The copy may be a moment behind: it is brought up to date when the list opens. */
const pause = 1500
/** The rows that are seen first lie beside the copy of a long list, and are there before it. */
const screenful = 60
const long = 5000

/**
 * Keeps a list's copy on this device in step, writing only the parts that changed. Of several windows one writes:
 * parts from two would not fit together.
 */
export function openCopyKeeper<Row extends KeptRow>(
  name: string,
  now: () => { rows: Iterable<Row>; shown: readonly Row[]; since: string | undefined },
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
    const { rows, shown, since } = now()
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
        if (!mayWrite) return
        await writeCopy(name, since, parts, whole, () => isOver)
        if (shown.length > long && !isOver)
          await writeAnswer(firstOf(name), shown.slice(0, screenful))
      } catch (error) {
        console.error('This device has no room for a copy of a list:', error)
        mayWrite = false
        await dropCopy(name).catch(() => {})
      }
    })
  }

  return {
    async read(onFirst: (rows: Row[]) => void) {
      const first = await readAnswer(firstOf(name))
      if (first) onFirst(first as Row[])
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
