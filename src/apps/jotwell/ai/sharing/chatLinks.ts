import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'
import { readNumber, readObject, readText } from '#lib/read.ts'

const links = defineRecords({
  table: 'ai_conversation_links',
  key: 'ai-conversation-links',
  scope: 'conversation_id',
  order: [['created_at', 'desc']],
})

export const sharedChatLink = (token: string): string => publicLink(`/chats/${token}`)

/** The link by which people outside read a chat, if there is one. */
export function useChatLink(conversation_id: string) {
  const { rows, query } = links.useList(conversation_id)
  return {
    link: rows.find(({ is_active }) => is_active),
    query,
    create: (expires_at: string | null) => links.add({ conversation_id, expires_at }),
    date: (id: string, expires_at: string | null) => links.update({ id, expires_at }),
    revoke: async (id: string) => {
      await links.remove(id)
      toast.success('Link revoked')
    },
  }
}

interface ShareFigures {
  /** Views by their day, as yyyy-mm-dd. */
  daily: Record<string, unknown>
  totalViews: number
  uniqueViewers: number
  lastViewedAt?: string
}

export const shareFigures = (shareId: string) =>
  tableQuery<ShareFigures>({
    key: ['ai-share-figures', shareId],
    tables: [],
    staleTime: 0,
    read: async () => {
      const args = { p_link_id: shareId }
      const figures = readObject(await callDatabase('get_chat_share_figures', args))
      return {
        daily: readObject(figures.daily),
        totalViews: readNumber(figures.totalViews, 0),
        uniqueViewers: readNumber(figures.uniqueViewers, 0),
        lastViewedAt: readText(figures.lastViewedAt, '') || undefined,
      }
    },
  })
