import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { type ComposeDraft, draftToRow, isBlankDraft } from './composeDraft.ts'

const pause = 1500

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
      dataOf(
        await supabase
          .from('postara_drafts')
          .upsert(draftToRow(draft, accountId, id))
          .select('id')
          .single(),
      )
      saved = print
      tell('saved')
      void refreshTables(['postara_drafts'])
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
      await supabase.from('postara_drafts').delete().eq('id', id)
      void refreshTables(['postara_drafts'])
    },
    /** It has been sent: the server removes the draft with that. */
    async stop() {
      isOver = true
      clearTimeout(timer)
      await saving
    },
  }
}
