import { useRef, useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readBoolean, readObject, readText } from '#lib/read.ts'
import { restAfter } from '#lib/support/restAfter.ts'
import { useHelpdesk } from '../records/desk.ts'
import { useTicketMessages } from '../records/messages.ts'

interface Draft {
  text: string
  /** The message that these very words become. Whoever sends them again after a broken connection sends them once. */
  id: string
  /** The time of the last message that stood there when its writer began: who answers after it may say something else. */
  since: string
}

/** A note has a text of its own, which never stands where answers are written. */
interface Drafts {
  isInternal: boolean
  reply: Draft
  note: Draft
}

function readDraft(stored: unknown): Draft {
  const { text, id, since } = readObject(stored)
  return {
    text: readText(text, ''),
    id: readText(id, crypto.randomUUID()),
    since: readText(since, new Date().toISOString()),
  }
}

function readDrafts(stored: Record<string, unknown>): Drafts {
  const isInternal = readBoolean(stored.isInternal, false)
  // Devices that kept one text for both know which of them it is.
  const { reply = isInternal ? null : stored, note = isInternal ? stored : null } = stored
  return { isInternal, reply: readDraft(reply), note: readDraft(note) }
}

export type KeptReply = ReturnType<typeof useReplyDraft>

/** What somebody has begun to write about a ticket. This device keeps it until it is sent, and for nobody else. */
export function useReplyDraft(ticketId: string) {
  const key = `assistra-draft-${useHelpdesk().userId}-${ticketId}`
  const [drafts, setDrafts] = useState(() => readDrafts(readObject(readStored(key))))
  const { messages } = useTicketMessages(ticketId)
  // People go on writing while something is sent.
  const latest = useRef(drafts)
  const keep = (change: Partial<Drafts>) => {
    const next = { ...latest.current, ...change }
    latest.current = next
    setDrafts(next)
    try {
      if (next.reply.text || next.note.text) localStorage.setItem(key, JSON.stringify(next))
      else localStorage.removeItem(key)
    } catch {
      // Storage may be full or switched off.
    }
  }
  const rewrite = (isInternal: boolean, change: (text: string) => string) => {
    const kind = isInternal ? 'note' : 'reply'
    const before = latest.current[kind]
    const now = messages.at(-1)?.created_at ?? new Date().toISOString()
    const text = change(before.text)
    keep({ [kind]: { text, id: crypto.randomUUID(), since: before.text ? before.since : now } })
  }
  const { isInternal, reply, note } = drafts
  return {
    isInternal,
    ...(isInternal ? note : reply),
    write: (text: string) => rewrite(isInternal, () => text),
    setInternal: (next: boolean) => keep({ isInternal: next }),
    /** Brings back what was to be sent later, before what stands there now. */
    restore: (body: string, wasInternal: boolean) => {
      rewrite(wasInternal, (text) => (text.trim() ? `${body}\n\n${text}` : body))
      keep({ isInternal: wasInternal })
    },
    /** Takes away what was sent, and leaves what was written meanwhile. After a note, people go on with the next one. */
    clear: (sent: string) => rewrite(isInternal, (text) => restAfter(sent, text)),
  }
}
