import type { RowChange } from '#core/data/client.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { readFilled } from '#lib/read.ts'
import type { FieldValues } from '#lib/templates/variable.ts'
import type { EquityDocument, useEquityDocuments } from '../../../records/documents.ts'
import type { StudioDraft } from '../template.ts'

export interface VaultFile {
  companyId: string
  workspaceId: string
  file: Blob
  filename: string
  mimeType: string
  draft: Pick<StudioDraft, 'title' | 'templateName' | 'templateKey' | 'vaultCategory'>
  userId: string
  addDocument: ReturnType<typeof useEquityDocuments>['addDocument']
  links?: Pick<RowChange<'sharewick_documents'>, 'shareholder_id' | 'round_id' | 'grant_id'>
}

/** The records that a draft was filled from, as far as they are chosen. */
export const linksOf = (context: FieldValues): Required<NonNullable<VaultFile['links']>> => ({
  shareholder_id: readFilled(context.doc_link_shareholder_id) ?? null,
  round_id: readFilled(context.doc_link_round_id) ?? null,
  grant_id: readFilled(context.doc_link_grant_id) ?? null,
})

/** Keeps the letters that every store and address takes. */
const forKey = (filename: string) =>
  filename
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^\w.-]+/g, '-')

/** Files a document among the company's papers and returns its row with the file's address. */
export async function fileToDocumentVault({
  companyId,
  workspaceId,
  file,
  filename,
  mimeType,
  draft,
  userId,
  addDocument,
  links,
}: VaultFile): Promise<EquityDocument> {
  const bucket = s3Bucket('sharewick', workspaceId)
  const key = `${companyId}/generated/${Date.now()}-${forKey(filename)}`
  const { data, error } = await bucket.upload(key, file, { contentType: mimeType })
  if (error) throw error
  return addDocument({
    company_id: companyId,
    title: draft.title,
    description: `Generated in Contract Studio from "${draft.templateName}"`,
    category: draft.vaultCategory,
    status: 'draft',
    file_name: filename,
    file_url: data.publicUrl || bucket.getPublicUrl(key).data.publicUrl,
    file_size: file.size,
    mime_type: mimeType,
    shareholder_id: null,
    round_id: null,
    grant_id: null,
    ...links,
    version_number: 1,
    parent_document_id: null,
    uploaded_by: userId,
    executed_date: null,
    expiry_date: null,
    // A built-in template is named like the type of document that it makes, which sorts it.
    tags: ['doc-studio', draft.templateKey],
  })
}
