/*
 * Lists, reads and copies the documents of a practice. The three lists share table, order and
 * messages and differ in scope or length; two hooks read a single document and the versions of
 * many. Samples are told apart by their id: they are answered from memory, and the queries run for
 * other ids only.
 */
import { useQuery } from '@tanstack/react-query'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { isSample, sampled, useSampleList } from './sampled.ts'
import { sampleDocuments } from './samples/documents.ts'

export type LegalDocument = Row<'juriva_documents'>

const options = {
  table: 'juriva_documents' as const,
  order: [['updated_at', 'desc']] as ['updated_at', 'desc'][],
  messages: { removed: 'Document deleted', refused: 'The document wasn’t saved' },
}

export const documents = sampled(
  defineRecords({ ...options, key: 'juriva-documents', scope: 'workspace_id' }),
  sampleDocuments,
)
/** To choose one of them: the thousand that were changed last. */
export const recentDocuments = sampled(
  defineRecords({
    ...options,
    key: 'juriva-recent-documents',
    scope: 'workspace_id',
    atMost: 1000,
  }),
  sampleDocuments,
)
export const matterDocuments = sampled(
  defineRecords({ ...options, key: 'juriva-matter-documents', scope: 'matter_id' }),
  sampleDocuments,
)

/** One document; null where there is none that the reader may see. */
export function useDocument(id: string | undefined) {
  // The hooks run for samples and real documents alike, as React demands; which result counts is
  // decided after them.
  const samples = useSampleList(sampleDocuments)
  const ownId = isSample(id) ? undefined : id
  useLiveRows(['juriva_documents'], 'id', ownId)
  const query = useQuery(
    tableQuery<LegalDocument | null>({
      key: ['juriva-document', ownId ?? null],
      tables: ['juriva_documents'],
      enabled: Boolean(ownId),
      read: async (signal) => {
        const found = supabase
          .from('juriva_documents')
          .select()
          .eq('id', ownId ?? '')
        // `maybeSingle` gives null where no row comes back, while `single` would make that an
        // error.
        return dataOf(await found.abortSignal(signal).maybeSingle())
      },
    }),
  )
  if (!isSample(id)) return query
  const data = samples.find((document) => document.id === id) ?? null
  return { data, error: null, refetch: () => undefined }
}

/** At which version each text is. */
export function useDocumentVersions(ids: readonly string[]) {
  // Samples are dropped first, then 500 ids are kept. Of 620 real ones the last 120 aren't asked
  // for and show the fallback below.
  const own = ids.filter((id) => !isSample(id)).slice(0, 500)
  const { data } = useQuery(
    tableQuery({
      key: ['juriva-document-versions', own],
      tables: ['scrivana_versions', 'juriva_documents'],
      enabled: own.length > 0,
      read: async () => {
        const rows = await callDatabase('juriva_document_versions', { p_ids: own })
        return new Map(rows.map(({ document_id, version }) => [document_id, version]))
      },
    }),
  )
  // Version 1 stands for whatever has no answer: samples, ids past the limit, and all of them
  // while the query loads.
  return (id: string): number => data?.get(id) ?? 1
}

/** The same text as a document of its own. */
export async function duplicateDocument(document: LegalDocument): Promise<void> {
  const { workspace_id, matter_id, document_type } = document
  const title = `${document.title} (copy)`
  // The row comes first, because copying the text needs its new id. A copy starts as a draft,
  // whatever the status of its source.
  const copy = await documents.add({
    workspace_id,
    matter_id,
    title,
    document_type,
    status: 'draft',
  })
  // For a sample the new row is all there is to make.
  if (isSample(document.id)) return
  const texts = await loadRecordTexts()
  await texts.copyText('juriva_documents', document.id, copy.id)
}
