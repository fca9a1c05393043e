import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readStored } from '#core/frame/useStoredValue.ts'
import {
  type Draft,
  keepText,
  type StoredText,
  type TextKeeper,
} from '#core/richText/keeping/keepText.ts'
import { isObject } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { readTablesAhead } from '../databases/readTablesAhead.ts'
import type { Page } from './pageTree.ts'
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
      readTablesAhead(text.document)
      return text
    },
  })

type Owner = Pick<Page, 'id' | 'workspace_id'>

async function savePageText({ id }: Owner, p_revision: number, document: RichDocument) {
  const [answer] = await callDatabase('save_page_document', {
    p_page_id: id,
    p_revision,
    p_document: document as never,
  })
  const { is_saved, revision, document: theirs } = answer!
  return { isSaved: is_saved, revision, document: documentIn(theirs) }
}

// ---------------------------------------------------------------- drafts

/**
 * What could not be stored before the window closed waits on this device, under its writer's name, and
 * is sent when they are back.
 */
const draftKey = (userId: string, { id, workspace_id }: Owner) =>
  `jotwell-unsaved/${userId}/${workspace_id}/${id}`

function readDraft(key: string): Draft | undefined {
  const stored = readStored(key)
  return isObject(stored) && isObject(stored.typed) ? (stored as unknown as Draft) : undefined
}

function writeDraft(key: string, draft: Draft | undefined) {
  try {
    if (draft) localStorage.setItem(key, JSON.stringify(draft))
    else localStorage.removeItem(key)
  } catch {
    // Storage may be full or switched off; the text is still here and is tried again.
  }
}

// ---------------------------------------------------------------- keepers

/** One for each page whose text is open, or was left before it could be stored. */
const keepers = new Map<string, TextKeeper>()

export function keeperOf(page: Owner, stored: StoredText, userId: string): TextKeeper {
  const key = draftKey(userId, page)
  const known = keepers.get(key)
  if (known) return known
  const keeper = keepText(readDraft(key) ?? stored, {
    read: () => readPageText(page.id),
    save: async (revision, document) => {
      const answer = await savePageText(page, revision, document)
      const text = { revision: answer.revision, document }
      if (answer.isSaved) queryClient.setQueryData(pageText(page.id).queryKey, text)
      return answer
    },
    onSaved: (document) => void syncPageReferences(page.id, page.workspace_id, document),
  })
  keepers.set(key, keeper)
  keeper.subscribe(() => {
    const { status } = keeper.state()
    if (status === 'failed') writeDraft(key, keeper.draft())
    if (status !== 'saved') return
    writeDraft(key, undefined)
    if (!keeper.isOpen()) keepers.delete(key)
  })
  return keeper
}

// The last request may not get out of a page that closes.
window.addEventListener('pagehide', () => {
  for (const [key, keeper] of keepers) {
    const draft = keeper.draft()
    if (draft) writeDraft(key, draft)
    void keeper.flush()
  }
})

/** Sends what waits on this device since the last visit. */
export function sendDrafts(workspaceId: string, userId: string): void {
  const start = draftKey(userId, { id: '', workspace_id: workspaceId })
  for (const key of Object.keys(localStorage).filter((name) => name.startsWith(start))) {
    const draft = readDraft(key)
    const page = { id: key.slice(start.length), workspace_id: workspaceId }
    if (draft) void keeperOf(page, draft, userId).flush()
  }
}
