import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type AiConversation = Row<'ai_conversations'>
export type StoredMessage = Row<'ai_messages'>

/** An empty title is never shown as such. */
export const titleOf = ({ title }: Pick<AiConversation, 'title'>): string =>
  title.trim() || 'Untitled chat'

/** Chats that aren't archived, the one with the latest message first. */
const listed = () =>
  supabase
    .from('ai_conversations')
    .select()
    .eq('archived', false)
    .order('last_message_at', { ascending: false, nullsFirst: false })
    .order('updated_at', { ascending: false })

/** The newest chats on a page, or else in a workspace. */
export const recentThreads = (
  place: { pageId?: string | null; workspaceId?: string | null },
  limit: number,
) =>
  tableQuery<AiConversation[]>({
    key: ['ai-threads', place.pageId ?? null, place.workspaceId ?? null, limit],
    tables: ['ai_conversations'],
    enabled: Boolean(place.pageId || place.workspaceId),
    read: async (signal) => {
      const [column, id] = place.pageId
        ? (['page_id', place.pageId] as const)
        : (['workspace_id', place.workspaceId ?? ''] as const)
      return dataOf(await listed().eq(column, id).limit(limit).abortSignal(signal)) ?? []
    },
  })

/** Single chats, in the order of their ids. */
export const threadsById = (ids: readonly string[]) =>
  tableQuery<AiConversation[]>({
    key: ['ai-threads-by-id', ...ids],
    tables: ['ai_conversations'],
    enabled: ids.length > 0,
    read: async (signal) => {
      const found =
        dataOf(
          await listed()
            .in('id', [...ids])
            .abortSignal(signal),
        ) ?? []
      return ids.flatMap((id) => found.filter((thread) => thread.id === id))
    },
  })

export const archivedThreads = (workspaceId: string) =>
  tableQuery<AiConversation[]>({
    key: ['ai-archived-threads', workspaceId],
    tables: ['ai_conversations'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ai_conversations')
          .select()
          .eq('workspace_id', workspaceId)
          .eq('archived', true)
          .order('updated_at', { ascending: false })
          .limit(200)
          .abortSignal(signal),
      ) ?? [],
  })

/** What was said in a chat. */
export const threadMessages = (threadId: string) =>
  tableQuery<StoredMessage[]>({
    key: ['ai-messages', threadId],
    tables: ['ai_messages'],
    read: async (signal) => {
      const newest = await supabase
        .from('ai_messages')
        .select()
        .eq('conversation_id', threadId)
        .order('position', { ascending: false })
        .limit(500)
        .abortSignal(signal)
      return (dataOf(newest) ?? []).reverse()
    },
  })

const change = (id: string, changes: { title?: string; archived?: boolean }, success?: string) =>
  write<void>({
    run: async () => {
      dataOf(await supabase.from('ai_conversations').update(changes).eq('id', id).select().single())
    },
    changes: ['ai_conversations'],
    success,
  })

export const renameThread = (id: string, title: string) => change(id, { title: title.trim() })
export const archiveThread = (id: string) => change(id, { archived: true }, 'Chat archived')
export const restoreThread = (id: string) => change(id, { archived: false }, 'Chat restored')

export const deleteThread = (id: string) =>
  write<void>({
    run: async () => {
      dataOf(await supabase.from('ai_conversations').delete().eq('id', id).select().single())
    },
    changes: ['ai_conversations', 'ai_messages'],
    success: 'Chat deleted',
  })

/** A new chat with all that was said up to a message. */
export const branchThread = (messageId: string) =>
  write<string>({
    run: () => callDatabase('branch_ai_conversation', { p_message_id: messageId }),
    changes: ['ai_conversations'],
    failure: 'The chat could not be branched',
  })

/** Notes what its reader decided about a proposal, so that the assistant knows when the chat goes on. */
export const settleToolCall = (messageId: string, toolUseId: string, result: string) =>
  write<void>({
    run: async () => {
      await callDatabase('settle_ai_tool_call', {
        p_message_id: messageId,
        p_tool_use_id: toolUseId,
        p_result: result,
      })
    },
    changes: ['ai_messages'],
  })
