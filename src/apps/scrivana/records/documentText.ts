import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { openKeepers } from '#core/richText/keeping/keepers.ts'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { wordCount } from '../text/words.ts'

const documentIn = (stored: unknown) => normalizeToggles(stored) as RichDocument | null

const readText = async (id: string): Promise<StoredText> => {
  const row = dataOf(
    await supabase
      .from('scrivana_documents')
      .select('content_revision, content')
      .eq('id', id)
      .single(),
  )!
  return { revision: row.content_revision, document: documentIn(row.content) }
}

/** A document's text. What others store meanwhile comes in through the keeper, which merges it. */
export const documentText = (id: string) =>
  tableQuery({ key: ['scrivana-text', id], tables: [], read: () => readText(id) })

export const { keeperOf, sendDrafts } = openKeepers('scrivana-unsaved', ({ id }) => ({
  read: () => readText(id),
  save: async (p_revision, document) => {
    const [answer] = await callDatabase('save_scrivana_text', {
      p_document_id: id,
      p_revision,
      p_content: document as never,
      p_word_count: wordCount(document),
    })
    const { is_saved, revision, content } = answer!
    if (is_saved) queryClient.setQueryData(documentText(id).queryKey, { revision, document })
    return { isSaved: is_saved, revision, document: documentIn(content) }
  },
}))
