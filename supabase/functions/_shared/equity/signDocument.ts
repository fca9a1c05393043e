import type { PersonDocument } from '#lib/equity/personEquity.ts'
import { openableUrl } from '../files/openableUrl.ts'
import type { FunctionHost } from '../host.ts'
import type { StoredDocument } from './personRows.ts'

/** A paper as its holder sees it, with an address that opens for a quarter of an hour. */
export function signDocument(
  host: FunctionHost,
  workspaceId: string,
  document: StoredDocument,
): PersonDocument {
  return {
    id: document.id,
    category: document.category,
    title: document.title,
    description: document.description,
    executedDate: document.executed_date,
    createdAt: document.created_at,
    fileSize: document.file_size,
    fileUrl: document.file_url && openableUrl(host, workspaceId, document.file_url),
    mimeType: document.mime_type,
  }
}
