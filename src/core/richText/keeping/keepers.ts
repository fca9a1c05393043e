import { readStored } from '#core/frame/useStoredValue.ts'
import { requireWriter } from '#core/session/requireWriter.ts'
import { isObject } from '#lib/read.ts'
import {
  type Draft,
  keepText,
  type StoredText,
  type TextKeeper,
  type TextStore,
} from './keepText.ts'
import { openStranded } from './strandedTexts.ts'

/** The record whose text is kept. */
interface Owner {
  id: string
  workspace_id: string
}

/** Each window keeps its own drafts, so that two on one text don't write over each other's. */
const windowId = crypto.randomUUID()
const keysFrom = (start: string) => Object.keys(localStorage).filter((key) => key.startsWith(start))

function readDraft(key: string): Draft | undefined {
  const stored = readStored(key)
  return isObject(stored) && isObject(stored.typed) ? (stored as unknown as Draft) : undefined
}

/** False where storage is full or switched off; the text is still here and is tried again. */
function writeDraft(key: string, draft: Draft): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(draft))
    return true
  } catch {
    return false
  }
}

/**
 * The keepers of an app's texts: one for each that is open, or was left before it could be stored. What
 * could not be stored before the window closed waits on this device, under its writer's name, and is
 * sent when they are back. `place` is the app's own part of the key on the device.
 */
export function openKeepers(place: string, storeOf: (owner: Owner) => TextStore) {
  const keepers = new Map<string, TextKeeper>()
  const stranded = openStranded()
  const draftsOf = (userId: string, { id, workspace_id }: Owner) =>
    `${place}/${userId}/${workspace_id}/${id}`

  function keeperOf(owner: Owner, stored: StoredText, userId: string): TextKeeper {
    const start = draftsOf(userId, owner)
    const key = `${start}/${windowId}`
    const known = keepers.get(key)
    if (known) return known
    const left = keysFrom(start).flatMap((from) => {
      const draft = readDraft(from)
      return draft ? [{ from, draft }] : []
    })
    const first = left.shift()
    /** Where the drafts lie that are part of this text now. */
    const joined = first ? [first.from] : []
    const store = storeOf(owner)
    const safeStore: TextStore = {
      ...store,
      save: async (...text) => {
        await requireWriter(userId)
        return store.save(...text)
      },
    }
    const keeper = keepText(first?.draft ?? stored, safeStore)
    const follow: TextKeeper['follow'] = (editor) => {
      const leave = keeper.follow(editor)
      for (const { from, draft } of left.splice(0)) {
        if (keeper.join(draft)) {
          joined.push(from)
          continue
        }
        // Stored beside this text, it comes into it from there.
        const other = keepText(draft, safeStore, editor.schema)
        other.subscribe(() => {
          if (other.state().status === 'saved') localStorage.removeItem(from)
        })
        void other.flush()
      }
      return leave
    }
    const whole = { ...keeper, follow }
    keepers.set(key, whole)
    keeper.subscribe(() => {
      const { status, isRefused } = keeper.state()
      const draft = status === 'failed' && keeper.draft()
      if (draft && writeDraft(key, draft)) {
        for (const from of joined.splice(0)) localStorage.removeItem(from)
      }
      if (isRefused) void stranded.look(key, owner, keeper)
      if (status !== 'saved') return
      stranded.forget(key)
      for (const each of [key, ...joined.splice(0)]) localStorage.removeItem(each)
      if (!keeper.isOpen()) keepers.delete(key)
    })
    if (keeper.state().isRefused) void stranded.look(key, owner, keeper)
    return whole
  }

  // The last request may not get out of a page that closes.
  window.addEventListener('pagehide', () => {
    for (const [key, keeper] of keepers) {
      const draft = keeper.draft()
      if (draft) writeDraft(key, draft)
      void keeper.flush()
    }
  })

  return {
    keeperOf,
    stranded,
    /** Sends what waits on this device since the last visit. */
    async sendDrafts(workspaceId: string, userId: string): Promise<void> {
      const start = draftsOf(userId, { id: '', workspace_id: workspaceId })
      for (const key of keysFrom(start)) {
        const draft = readDraft(key)
        const owner = { id: key.slice(start.length).split('/')[0]!, workspace_id: workspaceId }
        // One after the other: several windows may have left drafts of one text.
        if (draft) await keeperOf(owner, draft, userId).flush()
      }
    },
  }
}
