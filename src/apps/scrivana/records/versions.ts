import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'

/** A version as the list shows it, without its text. */
export type ScrivanaVersion = Omit<Row<'scrivana_versions'>, 'content'>

const columns = 'id, document_id, version_number, change_summary, created_by, created_at'

/** The versions of a document, the newest first. */
export const versionList = (documentId: string) =>
  tableQuery<ScrivanaVersion[]>({
    key: ['scrivana-versions', documentId],
    tables: ['scrivana_versions'],
    read: (signal) =>
      readAll<ScrivanaVersion>((from, to) =>
        supabase
          .from('scrivana_versions')
          .select(columns)
          .eq('document_id', documentId)
          .order('version_number', { ascending: false })
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** What a version holds. It never changes, so it is read once. */
export const versionText = (id: string | undefined) =>
  tableQuery<RichDocument>({
    key: ['scrivana-version', id ?? null],
    tables: [],
    enabled: Boolean(id),
    staleTime: Number.POSITIVE_INFINITY,
    read: async () => {
      const row = dataOf(
        await supabase.from('scrivana_versions').select('content').eq('id', id!).single(),
      )!
      return normalizeToggles(row.content) as unknown as RichDocument
    },
  })

/** Keeps a text as a version, unless the newest one holds the same. Answers with the version's number. */
export const keepVersion = (documentId: string, content: RichDocument, summary = 'Auto-saved') =>
  write<number>({
    run: () =>
      callDatabase('keep_scrivana_version', {
        p_document_id: documentId,
        p_content: content as unknown as Json,
        p_summary: summary,
      }),
    changes: ['scrivana_versions'],
    failure: summary === 'Auto-saved' ? false : 'The present text could not be kept',
  })
