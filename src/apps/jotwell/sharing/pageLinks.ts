import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'

const linkRecords = defineRecords({
  table: 'page_links',
  key: 'page-links',
  scope: 'page_id',
  order: [['created_at', 'desc']],
})

export const sharedPageLink = (token: string): string => publicLink(`/notes/${token}`)

/** The link by which people outside open a page, if there is one. */
export function usePageLink(pageId: string) {
  const { rows, query } = linkRecords.useList(pageId)
  const link = rows.find(({ is_active }) => is_active)
  return {
    link,
    query,
    create: (expires_at: string | null) => linkRecords.add({ page_id: pageId, expires_at }),
    date: (id: string, expires_at: string | null) => linkRecords.update({ id, expires_at }),
    revoke: async (id: string) => {
      await linkRecords.remove(id)
      toast.success('Link revoked')
    },
  }
}
