type Status = 'saved' | 'saving' | 'failed'

const pause = 500
const retries = [2000, 5000, 10_000, 30_000]

/**
 * Keeps one typed line stored. What can't be saved stays as typed and is tried again, and what others
 * write shows once nothing is being typed here.
 */
export function keepValue(
  first: string,
  save: (value: string) => Promise<unknown>,
  show: (value: string, status: Status) => void,
) {
  let typed = first
  let stored = first
  let sent = first
  let timer: ReturnType<typeof setTimeout> | undefined
  let running: Promise<void> | undefined
  let failures = 0

  const wait = (time: number) => {
    clearTimeout(timer)
    timer = setTimeout(flush, time)
  }
  async function store() {
    while (typed !== stored) {
      const value = typed
      sent = value
      show(typed, 'saving')
      try {
        await save(value)
        stored = value
        failures = 0
      } catch {
        show(typed, 'failed')
        wait(retries[Math.min(failures++, retries.length - 1)]!)
        return
      }
    }
    show(typed, 'saved')
  }
  async function flush(): Promise<void> {
    clearTimeout(timer)
    running ??= store().finally(() => {
      running = undefined
    })
    await running
  }
  return {
    change(value: string) {
      typed = value
      show(typed, 'saving')
      wait(pause)
    },
    receive(value: string) {
      if (typed !== stored || running || value === stored) return
      typed = value
      stored = value
      show(typed, 'saved')
    },
    /** Stores at once what is typed. */
    flush,
    /** What a window that closes now would lose, with what is stored in its place. */
    unsaved: () => (typed === stored ? undefined : { typed, stored, sent }),
  }
}
