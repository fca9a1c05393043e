import { callDatabase } from '#core/data/functions.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { Draft, TextKeeper } from './keepText.ts'

/** What somebody wrote in a text whose page is gone, or closed to them. No screen leads there any more. */
export interface StrandedText {
  key: string
  workspaceId: string
  /** What they may keep of it. */
  document: RichDocument
  /** Drops it from this device. */
  drop: () => Promise<void>
}

/** Of a text that others closed, only the parts that its writer changed. */
function ownParts({ document, typed }: Draft): RichDocument {
  const known = new Set(document?.content?.map((block) => JSON.stringify(block)))
  return { ...typed, content: typed.content?.filter((block) => !known.has(JSON.stringify(block))) }
}

/** The stranded texts of one app, for its screens. */
export function openStranded() {
  let texts: readonly StrandedText[] = []
  const asked = new Set<string>()
  const listeners = new Set<() => void>()
  const set = (next: typeof texts) => {
    texts = next
    for (const listener of listeners) listener()
  }
  const forget = (key: string) => {
    asked.delete(key)
    if (texts.some((one) => one.key === key)) set(texts.filter((one) => one.key !== key))
  }
  return {
    texts: () => texts,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    forget,
    /** Looks whether a text that was refused can still be opened. A locked one waits in its place. */
    async look(key: string, owner: { id: string; workspace_id: string }, keeper: TextKeeper) {
      if (asked.has(key)) return
      asked.add(key)
      try {
        const [found] = await callDatabase('open_records', { p_ids: [owner.id] })
        const draft = keeper.draft()
        if (found?.is_open || !draft) return forget(key)
        const drop = async () => {
          forget(key)
          // There is nothing to read in its place.
          await keeper.discard().catch(() => {})
        }
        const document = found ? ownParts(draft) : draft.typed
        set([...texts, { key, workspaceId: owner.workspace_id, document, drop }])
      } catch {
        // Asked again at the next try to store it.
        asked.delete(key)
      }
    },
  }
}

export type Stranded = ReturnType<typeof openStranded>
