/** How the sending stands. "waiting" is without a connection; "refused" won't get better by itself. */
export type QueueState = 'idle' | 'sending' | 'waiting' | 'refused'

interface QueueOptions<Entry, Reply> {
  /** What an earlier page left behind, and where this one keeps what hasn't arrived: in its window, or on the device. */
  kept: { read: () => Record<string, Entry>; write: (entries: Record<string, Entry>) => void }
  /** Takes all that waits. It may arrive twice, where only the reply was lost. */
  send: (entries: Readonly<Record<string, Entry>>) => Promise<Reply>
  onReply: (reply: Reply) => void
  /** Whether an error is the server's last word; anything else is tried again. */
  isFinal: (error: unknown) => boolean
  onState: (state: QueueState, error?: unknown) => void
}

/** Between two attempts, in seconds. */
const pauses = [1, 2, 5, 10, 30]

/**
 * Answers on their way to the server, each under a name of which the latest value counts. None is lost with the
 * connection: what hasn't been confirmed waits, goes out again by itself, and is there after the page was loaded anew.
 */
export function openAnswerQueue<Entry, Reply>(options: QueueOptions<Entry, Reply>) {
  const { kept, send, onReply, isFinal, onState } = options
  let entries = kept.read()
  let isSending = false
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const flush = async (): Promise<void> => {
    clearTimeout(timer)
    if (isSending || Object.keys(entries).length === 0) return
    isSending = true
    onState('sending')
    const sent = entries
    try {
      const reply = await send(sent)
      failures = 0
      // What changed meanwhile goes out next.
      entries = Object.fromEntries(
        Object.entries(entries).filter(([name, entry]) => entry !== sent[name]),
      )
      kept.write(entries)
      isSending = false
      onState('idle')
      onReply(reply)
      void flush()
    } catch (error) {
      isSending = false
      if (isFinal(error)) return onState('refused', error)
      onState('waiting', error)
      timer = setTimeout(flush, pauses[Math.min(failures, pauses.length - 1)]! * 1000)
      failures += 1
    }
  }
  const flushSoon = () => void flush()
  globalThis.addEventListener?.('online', flushSoon)

  return {
    put(name: string, entry: Entry) {
      entries = { ...entries, [name]: entry }
      kept.write(entries)
      void flush()
    },
    /** At once, where somebody doesn't want to wait for the next attempt. */
    flush,
    close() {
      clearTimeout(timer)
      globalThis.removeEventListener?.('online', flushSoon)
    },
  }
}
