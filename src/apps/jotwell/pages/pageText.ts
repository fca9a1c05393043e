import { callDatabase } from '#core/data/functions.ts'
import { holdAnswer, tableQuery } from '#core/data/queries.ts'
import { openKeepers } from '#core/richText/keeping/keepers.ts'
import type { NewerText } from '#core/richText/keeping/keepText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { readTablesAhead } from '../databases/readTablesAhead.ts'
import { syncPageReferences } from './references/pageReferences.ts'

const documentIn = (stored: unknown) => normalizeToggles(stored) as RichDocument | null

const readPageText = async (pageId: string, since?: number): Promise<NewerText> => {
  const [text] = await callDatabase('page_document', { p_page_id: pageId, p_since: since })
  if (!text) throw new Error('This page no longer exists, or you can’t see it.')
  return { ...text, document: documentIn(text.document), steps: text.steps as never }
}

/** A page's document. What others store meanwhile comes in through the keeper, which merges it. */
export const pageText = (pageId: string) =>
  tableQuery({
    key: ['page-text', pageId],
    tables: [],
    isKept: true,
    read: async () => {
      const text = await readPageText(pageId)
      void readTablesAhead(text.document)
      return text
    },
  })

export const { keeperOf, sendDrafts, stranded } = openKeepers(
  'jotwell-unsaved',
  ({ id, workspace_id }) => ({
    read: async (since) => {
      const text = await readPageText(id, since)
      holdAnswer(pageText(id), { revision: text.revision, document: text.document })
      return text
    },
    save: async (p_revision, document, steps) => {
      const [answer] = await callDatabase('save_page_document', {
        p_page_id: id,
        p_revision,
        p_document: document as never,
        p_steps: steps as never,
      })
      const { is_saved, revision, document: theirs, steps: others } = answer!
      if (is_saved) holdAnswer(pageText(id), { revision, document })
      return { isSaved: is_saved, revision, document: documentIn(theirs), steps: others as never }
    },
    onSaved: (document) => void syncPageReferences(id, workspace_id, document),
  }),
)
