import { callDatabase } from '#core/data/functions.ts'
import { holdAnswer, refreshTables, tableQuery } from '#core/data/queries.ts'
import { openKeepers } from '#core/richText/keeping/keepers.ts'
import type { NewerText } from '#core/richText/keeping/keepText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { wordCount } from '../text/words.ts'

const documentIn = (stored: unknown) => normalizeToggles(stored) as RichDocument | null

const readText = async (id: string, since?: number): Promise<NewerText> => {
  const [text] = await callDatabase('scrivana_text', { p_document_id: id, p_since: since })
  if (!text) throw new Error('This document no longer exists, or you can’t see it.')
  const { revision, content, steps } = text
  return { revision, document: documentIn(content), steps: steps as never }
}

/** A document's text. What others store meanwhile comes in through the keeper, which merges it. */
export const documentText = (id: string) =>
  tableQuery({ key: ['scrivana-text', id], tables: [], isKept: true, read: () => readText(id) })

export const { keeperOf, sendDrafts, stranded } = openKeepers('scrivana-unsaved', ({ id }) => ({
  read: async (since) => {
    const text = await readText(id, since)
    holdAnswer(documentText(id), { revision: text.revision, document: text.document })
    return text
  },
  save: async (p_revision, document, steps) => {
    const [answer] = await callDatabase('save_scrivana_text', {
      p_document_id: id,
      p_revision,
      p_content: document as never,
      p_word_count: wordCount(document),
      p_steps: steps as never,
    }).catch((error) => {
      // It was locked a moment ago: the open text closes with it.
      void refreshTables(['scrivana_documents'])
      throw error
    })
    const { is_saved, revision, content, steps: others } = answer!
    if (is_saved) holdAnswer(documentText(id), { revision, document })
    return { isSaved: is_saved, revision, document: documentIn(content), steps: others as never }
  },
}))
