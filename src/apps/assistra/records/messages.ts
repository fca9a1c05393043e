import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { saveStoredFile } from '#core/files/saveStoredFile.ts'
import { useHelpdesk } from './desk.ts'

export type MessageFile = Pick<
  Row<'assistra_attachments'>,
  'id' | 'file_name' | 'file_size' | 'file_key'
>
export type Message = Row<'assistra_messages'> & { files: MessageFile[] }

const messagesOf = (ticketId: string) =>
  tableQuery<Message[]>({
    key: ['assistra-messages', ticketId],
    tables: ['assistra_messages', 'assistra_attachments'],
    enabled: ticketId !== '',
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('assistra_messages')
          .select('*, files:assistra_attachments (id, file_name, file_size, file_key)')
          .eq('ticket_id', ticketId)
          .order('created_at')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** Whose first try was stored, though its answer never came back, has done it. */
export function storedOnce(answer: { data: null; error: { code: string } | null }): void {
  if (answer.error?.code !== '23505') dataOf(answer)
}

interface SentMessage {
  /** Sent twice under one id, it is stored and sent on once. */
  id?: string
  ticket_id: string
  body: string
  sender_type?: 'agent' | 'customer'
  is_internal?: boolean
}

/** A ticket's conversation, in step with what the customer and colleagues write. */
export function useTicketMessages(ticketId: string) {
  const { workspaceId = '' } = useHelpdesk()
  const query = useQuery(messagesOf(ticketId))
  useLiveRows(['assistra_messages'], 'ticket_id', ticketId || undefined)

  /** The database signs what is written, and has a public answer sent along with it. */
  const sendMessage = ({ sender_type = 'agent', is_internal = false, ...message }: SentMessage) =>
    write({
      run: async () =>
        storedOnce(
          await supabase
            .from('assistra_messages')
            .insert({ workspace_id: workspaceId, sender_type, is_internal, ...message }),
        ),
      changes: ['assistra_messages', 'assistra_tickets', 'history'],
      failure: false,
    })
  return { messages: query.data ?? [], isLoading: query.isLoading, query, sendMessage }
}

/** Has an answer sent again that didn't surely arrive. */
export const notifyCustomer = ({ ticket_id, id }: Pick<Message, 'ticket_id' | 'id'>) =>
  write({
    run: () => callFunction('assistra-notify-customer', { ticket_id, message_id: id }),
    changes: ['assistra_messages'],
    success: ({ sent }) =>
      sent ? 'The answer is on its way' : 'The customer has no e-mail address',
  })

/** Saves a customer's file under its name. It never opens here: nobody knows what is in it. */
export async function saveMessageFile(
  workspaceId: string,
  { file_name, file_key }: MessageFile,
): Promise<void> {
  await saveStoredFile('assistra', workspaceId, file_key ?? '', file_name)
}
