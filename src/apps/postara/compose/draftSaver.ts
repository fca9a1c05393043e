import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { ownKey } from '#core/session/userOnDevice.ts'
import { readObject } from '#lib/read.ts'
import { type ComposeDraft, draftToRow, isBlankDraft } from './composeDraft.ts'

const pause = 1500

const copyKey = () => ownKey('postara_unsaved')

const store = async (row: ReturnType<typeof draftToRow>) => {
  // Until the server has it, this device does: the window may close, or the battery end.
  writeStored(copyKey(), row)
  dataOf(await supabase.from('postara_drafts').upsert(row).select('id').single())
  forgetCopy(row.id)
  void refreshTables(['postara_drafts'])
}

const forgetCopy = (id: string) => {
  if (readObject(readStored(copyKey())).id === id) writeStored(copyKey(), undefined)
}

/** Saves what an earlier window could not, and says whether there was something. */
export async function saveLeftLetter(): Promise<boolean> {
  const left = readObject(readStored(copyKey()))
  if (typeof left.id !== 'string') return false
  await store(left as ReturnType<typeof draftToRow>)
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

  const save = async () => {
    const draft = latest
    if (isOver || !draft || isBlankDraft(draft)) return
    const print = JSON.stringify(draft)
    if (print === saved) return
    tell('saving')
    try {
      await store(draftToRow(draft, accountId, id))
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
