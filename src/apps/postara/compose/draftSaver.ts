import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { ownKey } from '#core/session/userOnDevice.ts'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'
import { t } from '../texts/useMailLocale.tsx'
import { type ComposeDraft, draftToRow, isBlankDraft } from './composeDraft.ts'

const pause = 1500

const copyKey = () => ownKey('postara_unsaved')

interface Kept {
  row: ReturnType<typeof draftToRow>
  /** When the server kept what this device knows of it. */
  savedAt?: string
}

/** Gives when the server kept it. "own" are the texts that came from here, also where nobody heard that they arrived. */
const store = async ({ row, savedAt }: Kept, own: ReadonlySet<string> = new Set()) => {
  // Until the server has it, this device does: the window may close, or the battery end.
  writeStored(copyKey(), { row, savedAt })
  const drafts = supabase.from('postara_drafts')
  const there = savedAt && dataOf(await drafts.select().eq('id', row.id).maybeSingle())
  if (there && there.updated_at !== savedAt && !own.has(there.body_html)) {
    // Another device has gone on with it. That stays, as a draft of its own.
    const { id: _, created_at: __, updated_at: ___, ...other } = there
    dataOf(await drafts.insert(other).select('id').single())
    toast.info(t('compose.keptOther'))
  }
  const kept = dataOf(await drafts.upsert(row).select('updated_at').single())
  forgetCopy(row.id)
  void refreshTables(['postara_drafts'])
  return kept?.updated_at
}

const forgetCopy = (id: string) => {
  if (readObject(readObject(readStored(copyKey())).row).id === id) writeStored(copyKey(), undefined)
}

/** Saves what an earlier window could not, and says whether there was something. */
export async function saveLeftLetter(): Promise<boolean> {
  const left = readObject(readStored(copyKey()))
  if (typeof readObject(left.row).id !== 'string') return false
  await store(left as unknown as Kept)
  return true
}

export type SaveState = 'idle' | 'saving' | 'saved' | 'failed'

/**
 * Keeps a letter while it is written: a moment after the last change, one save after the other, and what is left when
 * the window closes. Once it is sent, nothing brings it back.
 */
export function draftSaver(accountId: string, id: string, tell: (state: SaveState) => void) {
  let latest: ComposeDraft | undefined
  let saved = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  let saving: Promise<void> = Promise.resolve()
  let isOver = false
  let savedAt: string | undefined
  const own = new Set<string>()

  const save = async () => {
    const draft = latest
    if (isOver || !draft || isBlankDraft(draft)) return
    const print = JSON.stringify(draft)
    if (print === saved) return
    tell('saving')
    try {
      const row = draftToRow(draft, accountId, id)
      own.add(row.body_html)
      savedAt = await store({ row, savedAt: savedAt ?? draft.savedAt }, own)
      saved = print
      tell('saved')
    } catch {
      // The next change, or the end of the letter, tries again.
      tell('failed')
    }
  }
  const queue = () => {
    clearTimeout(timer)
    saving = saving.then(save)
    return saving
  }
  return {
    change(draft: ComposeDraft) {
      latest = draft
      clearTimeout(timer)
      timer = setTimeout(queue, pause)
    },
    flush: queue,
    async discard() {
      isOver = true
      clearTimeout(timer)
      await saving
      forgetCopy(id)
      await supabase.from('postara_drafts').delete().eq('id', id)
      void refreshTables(['postara_drafts'])
    },
    /** It is sent as it stands now: once it has left, the server removes the draft. */
    async stop() {
      await queue()
      isOver = true
      forgetCopy(id)
    },
    /** It could not be sent, and is written on. */
    goOn() {
      isOver = false
      return queue()
    },
  }
}
