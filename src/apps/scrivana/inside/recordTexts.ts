import type { Json } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, refreshTables } from '#core/data/queries.ts'
import { type PaperFormat, savePaper } from '#core/papers/savePaper.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { Variables } from '#lib/richText/fillIn.ts'
import { type DocumentBranding, defaultBranding } from '../records/branding.ts'
import { oneDocument } from '../records/documents.ts'
import { documentText } from '../records/documentText.ts'
import { keepVersion } from '../records/versions.ts'
import { documentPaper } from '../text/documentPaper.ts'
import { wordCount } from '../text/words.ts'

/** The id of a record's text, begun with what is given where there is none. */
export async function openText(
  table: string,
  recordId: string,
  content?: RichDocument,
): Promise<string> {
  const id = await callDatabase('open_record_text', {
    p_table: table,
    p_record_id: recordId,
    ...(content && { p_content: content as unknown as Json }),
  })
  if (!id) throw new Error('This has no text yet.')
  return id
}

/** What a record's text says now, with the revision that `replaceText` asks for. */
export async function readText(table: string, recordId: string) {
  const id = await openText(table, recordId)
  const { revision, document } = await queryClient.fetchQuery({ ...documentText(id), staleTime: 0 })
  return { id, revision, content: document ?? ({ type: 'doc', content: [] } as RichDocument) }
}

/** Copies a record's text to another one. */
export async function copyText(table: string, fromId: string, toId: string): Promise<void> {
  const { content } = await readText(table, fromId)
  await openText(table, toId, content)
}

/** Puts another text in place of the one with this revision. Both are kept as versions. */
export async function replaceText(
  { id, revision, content: former }: Awaited<ReturnType<typeof readText>>,
  content: RichDocument,
  reason: string,
): Promise<void> {
  await keepVersion(id, former, `Before: ${reason}`)
  const [answer] = await callDatabase('save_scrivana_text', {
    p_document_id: id,
    p_revision: revision,
    p_content: content as unknown as Json,
    p_word_count: wordCount(content),
  })
  if (!answer?.is_saved) {
    throw new Error('Somebody has changed this text meanwhile. Compare it once more.')
  }
  await keepVersion(id, content, reason)
  await refreshTables(['scrivana_documents', 'scrivana_versions'])
  await queryClient.invalidateQueries({ queryKey: documentText(id).queryKey })
}

/** Saves a record's text as a file that looks like its page. */
export async function saveText(
  table: string,
  recordId: string,
  format: PaperFormat,
  looks: Partial<DocumentBranding> = {},
): Promise<void> {
  const { id, content } = await readText(table, recordId)
  const document = await queryClient.fetchQuery(oneDocument(id))
  if (!document) throw new Error('This document is not open to you.')
  const variables = document.variables as Variables
  const branding = { ...defaultBranding, ...looks }
  await savePaper(await documentPaper({ document, content, variables, branding }), format)
}

/** The versions of a record's text, the newest first, each to be read by `versionText`. */
export async function versionsOf(table: string, recordId: string) {
  const id = await openText(table, recordId)
  return dataOf(
    await supabase
      .from('scrivana_versions')
      .select('id, version_number, change_summary, created_at')
      .eq('document_id', id)
      .order('version_number', { ascending: false })
      .limit(200),
  )
}

export { versionText } from '../records/versions.ts'
export { readWordFile } from '../text/readWordFile.ts'
