/*
 * Loads a section's text and saves it under revisions. `readText` serves both the cached query and
 * the keeper, and whatever the keeper reads or saves is put back into the query's cache, so that
 * both show the same text. A save names the revision it was based on, and the database answers
 * whether it took it.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { holdAnswer, refreshTables, tableQuery } from '#core/data/queries.ts'
import { openKeepers } from '#core/richText/keeping/keepers.ts'
import type { StoredText } from '#core/richText/keeping/keepText.ts'
import type { RichDocument } from '#lib/richText/document.ts'

async function readText(id: string): Promise<StoredText> {
  const rows = supabase.from('offerly_content_sections').select('body, body_revision')
  const text = dataOf(await rows.eq('id', id).maybeSingle())
  // `maybeSingle` gives null instead of an error where no row matches, and a row hidden by access
  // rules looks the same as a deleted one.
  if (!text) throw new Error('This section no longer exists, or you can’t see it.')
  return { revision: text.body_revision, document: text.body as RichDocument | null }
}

/** A section's text. What others store meanwhile comes in through the keeper, which merges it. */
export const sectionText = (id: string) =>
  tableQuery({ key: ['offerly-text', id], tables: [], read: () => readText(id) })

export const { keeperOf, sendDrafts, stranded } = openKeepers('offerly-unsaved', ({ id }) => ({
  read: async () => {
    const text = await readText(id)
    holdAnswer(sectionText(id), text)
    return text
  },
  save: async (p_revision, document) => {
    const [answer] = await callDatabase('save_offerly_text', {
      p_section_id: id,
      p_revision,
      p_body: document as never,
    })
    const { is_saved, revision, body } = answer!
    // Only an accepted save reaches the cache, as the document just sent with its new revision.
    // After a refusal the cache stays, and the keeper gets the database's revision and body to go
    // on from.
    if (is_saved) {
      holdAnswer(sectionText(id), { revision, document })
      // Whether it differs from what is published stands in the list.
      void refreshTables(['offerly_content_sections'])
    }
    return { isSaved: is_saved, revision, document: body as RichDocument | null }
  },
}))
