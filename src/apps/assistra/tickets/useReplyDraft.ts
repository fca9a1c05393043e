import { useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'

interface ReplyDraft {
  text: string
  /** A note that isn't finished comes back as a note, and never as an answer. */
  isInternal: boolean
}

const empty: ReplyDraft = { text: '', isInternal: false }

/** What somebody has begun to write about a ticket. This device keeps it until it is sent. */
export function useReplyDraft(ticketId: string) {
  const key = `assistra-draft-${ticketId}`
  const [draft, setDraft] = useState((): ReplyDraft => {
    const { text, isInternal } = readObject(readStored(key))
    return { text: readText(text, ''), isInternal: readBoolean(isInternal, false) }
  })
  const keep = (next: ReplyDraft) => {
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
    write: (text: string) => keep({ ...draft, text }),
    setInternal: (isInternal: boolean) => keep({ ...draft, isInternal }),
    clear: () => keep(empty),
  }
}
