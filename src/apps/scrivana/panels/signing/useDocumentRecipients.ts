import { useQuery } from '@tanstack/react-query'
import { useLiveRows } from '#core/data/liveRows.ts'
import { recipientVariables } from '#lib/documents/recipientVariables.ts'
import {
  addRecipients,
  type DocumentRecipient,
  recipientColor,
  recipientList,
  removeRecipient,
  updateRecipient,
} from './recipients.ts'

const none: DocumentRecipient[] = []
const tables = ['scrivana_recipients'] as const

/** Who gets the document, the first one first. */
export function useDocumentRecipients(documentId: string) {
  useLiveRows(tables, 'document_id', documentId)
  const query = useQuery(recipientList(documentId))
  const recipients = query.data ?? none
  return {
    recipients,
    loading: query.isLoading,
    query,
    refetch: query.refetch,
    /** Gives the new recipient, or nothing when that failed, which was told. */
    async addRecipient(name: string, email: string, role: string) {
      const color = recipientColor(recipients.length)
      const success = `Added ${name} as ${role}`
      const added = await addRecipients(documentId, [{ name, email, role, color }], success).catch(
        () => undefined,
      )
      return added?.[0]
    },
    updateRecipient,
    removeRecipient,
    getRecipientVariables: () => recipientVariables(recipients),
  }
}
