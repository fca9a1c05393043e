import { changeEach, changeMany } from '#core/data/changeMany.ts'
import { type Json, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { documentText } from './documentText.ts'

/** A document as lists show it, without its text. */
export type ScrivanaDocument = Omit<
  Row<'scrivana_documents'>,
  'content' | 'search_text' | 'was_sent'
>

export type PageSetup = Pick<
  ScrivanaDocument,
  'page_size' | 'margin_size' | 'watermark' | 'is_locked' | 'is_personal'
>

export const untitled = 'Untitled Document'
export const titleOf = ({ title }: Pick<ScrivanaDocument, 'title'>) => title || untitled

// Without the texts, which would be all that the workspace ever wrote.
const columns =
  'id, workspace_id, folder_id, title, category, content_revision, word_count, variables, status, is_starred, is_archived, is_locked, is_personal, page_size, margin_size, watermark, agreement_id, record_table, record_id, created_by, created_at, updated_at'

/** Every document of a workspace, the last changed first. */
export const documentList = (workspaceId: string | undefined) =>
  tableQuery<ScrivanaDocument[]>({
    key: ['scrivana-documents', workspaceId ?? null],
    tables: ['scrivana_documents'],
    enabled: Boolean(workspaceId),
    isKept: true,
    read: (signal) =>
      readAll<ScrivanaDocument>((from, to) =>
        supabase
          .from('scrivana_documents')
          .select(columns)
          .eq('workspace_id', workspaceId ?? '')
          .is('record_id', null)
          .order('updated_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** The documents in whose texts all of these words occur. */
export const documentsWith = (workspaceId: string | undefined, search: string) =>
  tableQuery<string[]>({
    key: ['scrivana-search', workspaceId ?? null, search],
    tables: ['scrivana_documents'],
    enabled: Boolean(workspaceId) && search.length > 1,
    read: () =>
      callDatabase('documents_with', {
        p_workspace_id: workspaceId ?? '',
        p_words: search.split(/\s+/),
      }),
  })

/** One document, or null where there is none that the reader may see. */
export const oneDocument = (id: string) =>
  tableQuery<ScrivanaDocument | null>({
    key: ['scrivana-document', id],
    tables: ['scrivana_documents'],
    isKept: true,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('scrivana_documents')
          .select(columns)
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

interface NewDocument {
  title?: string
  category?: string
  content?: RichDocument
  word_count?: number
  folder_id?: string | null
  variables?: Record<string, string>
}

export const createDocument = (workspaceId: string, { content, ...values }: NewDocument = {}) =>
  write<ScrivanaDocument>({
    run: async () => {
      const row = { ...values, workspace_id: workspaceId, content: (content ?? null) as Json }
      const made = dataOf(
        await supabase.from('scrivana_documents').insert(row).select(columns).single(),
      )!
      queryClient.setQueryData(oneDocument(made.id).queryKey, made)
      // Known to be empty, it needn't be read before someone can write.
      const text = { revision: made.content_revision, document: null }
      if (!content) queryClient.setQueryData(documentText(made.id).queryKey, text)
      return made
    },
    changes: ['scrivana_documents'],
    failure: 'Failed to create document',
  })

/** Shows the change at once in the list and in the document itself. */
export function updateDocumentLocally(
  workspaceId: string,
  id: string,
  changes: Partial<ScrivanaDocument>,
): void {
  queryClient.setQueryData(
    documentList(workspaceId).queryKey,
    (documents: ScrivanaDocument[] | undefined) =>
      documents?.map((document) => (document.id === id ? { ...document, ...changes } : document)),
  )
  queryClient.setQueryData(
    oneDocument(id).queryKey,
    (document: ScrivanaDocument | null | undefined) => document && { ...document, ...changes },
  )
}

const refused = () =>
  new BackendError('refused', 'You can’t change this document, or it no longer exists.')

interface Words {
  success?: string
  failure?: string | false
}

const words = {
  noun: 'document',
  nameOf: titleOf,
  changes: ['scrivana_documents'],
} as const

/** Changes some documents alike. */
export const updateDocuments = (
  documents: readonly Pick<ScrivanaDocument, 'id' | 'workspace_id'>[],
  changes: Omit<RowChange<'scrivana_documents'>, 'content'>,
  { success, failure = 'Failed to update document' }: Words = {},
) => {
  for (const { id, workspace_id } of documents) {
    updateDocumentLocally(workspace_id, id, changes as Partial<ScrivanaDocument>)
  }
  return write({
    run: async () => {
      const ids = documents.map(({ id }) => id)
      const changed = await inParts(ids, (part) =>
        supabase.from('scrivana_documents').update(changes).in('id', part).select('id'),
      )
      if (changed.length !== ids.length) throw refused()
    },
    changes: ['scrivana_documents'],
    success,
    failure,
  })
}

/** The same for those that are selected in a list: `done` says what it means, as in "archived". */
export const changeDocuments = (
  documents: readonly ScrivanaDocument[],
  changes: Omit<RowChange<'scrivana_documents'>, 'content'>,
  done: string,
) =>
  changeMany({
    ...words,
    items: documents,
    done,
    ask: (ids) => supabase.from('scrivana_documents').update(changes).in('id', ids).select('id'),
  })

export const deleteDocuments = (documents: readonly ScrivanaDocument[]) =>
  changeMany({
    ...words,
    items: documents,
    done: 'deleted',
    ask: (ids) => supabase.from('scrivana_documents').delete().in('id', ids).select('id'),
  })

/** Each with its text, setup and recipients. */
export const duplicateDocuments = (documents: readonly ScrivanaDocument[]) =>
  changeEach({
    ...words,
    items: documents,
    done: 'duplicated',
    run: ({ id }) => callDatabase('copy_scrivana_document', { p_document_id: id }),
    changes: ['scrivana_documents', 'scrivana_recipients', 'scrivana_signatures'],
  })

interface Activity {
  documentId: string
  /** In the past tense, such as "created" or "status_changed". */
  action: string
  details?: Record<string, Json>
}

/** Notes in the document's history what someone did. The page goes on whether or not that succeeds. */
export function logDocumentActivity({ documentId, action, details = {} }: Activity): void {
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('scrivana_activity')
          .insert({ document_id: documentId, action, details })
          .select('id'),
      ),
    changes: ['scrivana_activity'],
    failure: false,
  }).catch((cause) => console.error('Failed to log document activity:', cause))
}
