import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { openKeepers } from '#core/richText/keeping/keepers.ts'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { readTablesAhead } from '../databases/readTablesAhead.ts'
import { syncPageReferences } from './references/pageReferences.ts'

const documentIn = (stored: unknown) => normalizeToggles(stored) as RichDocument | null

const readPageText = async (pageId: string): Promise<StoredText> => {
  const row = dataOf(
    await supabase
      .from('pages')
      .select('content_revision, content_tiptap')
      .eq('id', pageId)
      .single(),
  )!
  return { revision: row.content_revision, document: documentIn(row.content_tiptap) }
}

/** A page's document. What others store meanwhile comes in through the keeper, which merges it. */
export const pageText = (pageId: string) =>
  tableQuery({
    key: ['page-text', pageId],
    tables: [],
    read: async () => {
      const text = await readPageText(pageId)
      void readTablesAhead(text.document)
      return text
    },
  })

async function savePageText(p_page_id: string, p_revision: number, document: RichDocument) {
  const [answer] = await callDatabase('save_page_document', {
    p_page_id,
    p_revision,
    p_document: document as never,
  })
  const { is_saved, revision, document: theirs } = answer!
  return { isSaved: is_saved, revision, document: documentIn(theirs) }
}

export const { keeperOf, sendDrafts } = openKeepers('jotwell-unsaved', ({ id, workspace_id }) => ({
  read: () => readPageText(id),
  save: async (revision, document) => {
    const answer = await savePageText(id, revision, document)
    const text = { revision: answer.revision, document }
    if (answer.isSaved) queryClient.setQueryData(pageText(id).queryKey, text)
    return answer
  },
  onSaved: (document) => void syncPageReferences(id, workspace_id, document),
}))
