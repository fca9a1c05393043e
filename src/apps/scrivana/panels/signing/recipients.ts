import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type DocumentRecipient = Row<'scrivana_recipients'>
export type SignatureRequest = Row<'scrivana_signatures'>

/** Who gets a document. Everyone gets the signed copy; a signer signs it first. */
export const recipientRoles = [
  { value: 'signer', label: 'Signer' },
  { value: 'cc', label: 'Gets a copy' },
]
export const roleLabel = (role: string) =>
  recipientRoles.find(({ value }) => value === role)?.label ?? (role || 'Signer')

/** Recipients take them in turns. Each can be read on white and told from its neighbours. */
export const recipientColors = [
  '#6366f1',
  '#059669',
  '#d97706',
  '#e11d48',
  '#0284c7',
  '#9333ea',
  '#0f766e',
  '#c2410c',
]

export const recipientColor = (place: number) => recipientColors[place % recipientColors.length]!

export const recipientList = (documentId: string) =>
  tableQuery<DocumentRecipient[]>({
    key: ['scrivana-recipients', documentId],
    tables: ['scrivana_recipients'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('scrivana_recipients')
          .select()
          .eq('document_id', documentId)
          .order('created_at')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

export const requestList = (documentId: string) =>
  tableQuery<SignatureRequest[]>({
    key: ['scrivana-signatures', documentId],
    tables: ['scrivana_signatures'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('scrivana_signatures')
          .select()
          .eq('document_id', documentId)
          .order('position')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

export type NewRecipient = Pick<DocumentRecipient, 'name' | 'email' | 'role' | 'color'> & {
  id?: string
}

/** Adds recipients in their order, each signer with a request. */
export const addRecipients = (
  documentId: string,
  recipients: readonly NewRecipient[],
  success?: string,
) =>
  write({
    run: () =>
      callDatabase('add_scrivana_recipients', {
        p_document_id: documentId,
        p_recipients: [...recipients],
      }),
    changes: ['scrivana_recipients', 'scrivana_signatures'],
    success,
    failure: 'Failed to add recipient',
  })

export const updateRecipient = (id: string, values: RowChange<'scrivana_recipients'>) =>
  write({
    run: async () => {
      const changed = dataOf(
        await supabase.from('scrivana_recipients').update(values).eq('id', id).select('id'),
      )
      if (!changed?.length) {
        throw new BackendError(
          'refused',
          'You can’t change this document, or the recipient is gone.',
        )
      }
    },
    changes: ['scrivana_recipients', 'scrivana_signatures'],
    failure: 'Failed to update recipient',
  })

/** What the recipient has signed stays on record. */
export const removeRecipient = ({ id }: DocumentRecipient) =>
  write({
    run: () => callDatabase('remove_scrivana_recipient', { p_recipient_id: id }),
    changes: ['scrivana_recipients', 'scrivana_signatures'],
    success: 'Recipient removed',
    failure: 'Failed to remove recipient',
  })
