import { useRef, useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'
import { restAfter } from '#lib/support/restAfter.ts'
import { useHelpdesk } from '../records/desk.ts'

interface ReplyDraft {
  text: string
  /** A note that isn't finished comes back as a note, and never as an answer. */
  isInternal: boolean
  /** The message that these very words become. Whoever sends them again after a broken connection sends them once. */
  id: string
}

const draftOf = (text: string, isInternal: boolean): ReplyDraft => ({
  text,
  isInternal,
  id: crypto.randomUUID(),
})

export type KeptReply = ReturnType<typeof useReplyDraft>

/** What somebody has begun to write about a ticket. This device keeps it until it is sent, and for nobody else. */
export function useReplyDraft(ticketId: string) {
  const key = `assistra-draft-${useHelpdesk().userId}-${ticketId}`
  const [draft, setDraft] = useState((): ReplyDraft => {
    const { text, isInternal, id } = readObject(readStored(key))
    const fresh = draftOf(readText(text, ''), readBoolean(isInternal, false))
    return { ...fresh, id: readText(id, fresh.id) }
  })
  // People go on writing while something is sent.
  const latest = useRef(draft)
  const keep = (text: string, isInternal: boolean) => {
    const next = draftOf(text, isInternal)
    latest.current = next
    setDraft(next)
    try {
      if (next.text) localStorage.setItem(key, JSON.stringify(next))
      else localStorage.removeItem(key)
    } catch {
      // Storage may be full or switched off.
    }
  }
  return {
    ...draft,
    write: (text: string) => keep(text, latest.current.isInternal),
    setInternal: (isInternal: boolean) => keep(latest.current.text, isInternal),
    /** Brings back what was to be sent later, before what stands there now. With a note in it, all of it is one. */
    restore: (body: string, wasInternal: boolean) => {
      const { text, isInternal } = latest.current
      const hasText = text.trim() !== ''
      keep(hasText ? `${body}\n\n${text}` : body, wasInternal || (hasText && isInternal))
    },
    /** Takes away what was sent, and leaves what was written meanwhile. */
    clear: (sent: string) => {
      const rest = restAfter(sent, latest.current.text)
      keep(rest, rest !== '' && latest.current.isInternal)
    },
  }
}
