/*
 * Reads and writes an organisation's announcements and the marks of who has read them. The query
 * joins both tables into one Announcement shape, and the writes take such an object or its id
 * back. All writes name the same two tables that the query names, so the lists have to stay in
 * step.
 */
import type { AnnouncementValues } from '#core/announcements/AnnouncementForm.tsx'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export interface Announcement extends Row<'organization_announcements'> {
  isRead: boolean
}

const tables = ['organization_announcements', 'announcement_reads'] as const

/** What holds now, pinned ones first. Drafts are for those who write them. */
export const announcementsOf = (organizationId: string | undefined) =>
  tableQuery<Announcement[]>({
    key: ['announcements', organizationId ?? null],
    tables: [...tables],
    enabled: Boolean(organizationId),
    // Pinned rows are sorted first, so the limit of 200 cuts them last; id settles ties in
    // created_at.
    read: async () => {
      const rows =
        dataOf(
          await supabase
            .from('organization_announcements')
            .select('*, announcement_reads (user_id)')
            .eq('organization_id', organizationId ?? '')
            .order('pinned', { ascending: false })
            .order('created_at', { ascending: false })
            .order('id')
            .limit(200),
        ) ?? []
      // Expiry is checked when reading and after the limit, so fewer than 200 may remain. The
      // nested read rows are reduced to isRead.
      return rows
        .filter(({ expires_at }) => !expires_at || new Date(expires_at) > new Date())
        .map(({ announcement_reads: reads, ...row }) => ({ ...row, isRead: reads.length > 0 }))
    },
  })

export const saveAnnouncement = (
  organizationId: string,
  opened: Announcement | undefined,
  values: AnnouncementValues,
  isPublished: boolean,
) =>
  write({
    run: async () => {
      // Editing a published item keeps its first publication time, a first publication gets the
      // present one, and saving as a draft sets null.
      const row = {
        ...values,
        organization_id: organizationId,
        published_at: isPublished ? (opened?.published_at ?? new Date().toISOString()) : null,
      }
      const list = supabase.from('organization_announcements')
      const saved = opened ? list.update(row).eq('id', opened.id) : list.insert(row)
      // single() reports an error unless exactly one row comes back, as when the opened row is
      // gone.
      dataOf(await saved.select('id').single())
    },
    changes: tables,
    success: isPublished ? 'Announcement published' : 'Draft saved',
  })

export const deleteAnnouncement = (id: string) =>
  write({
    run: () => removeRow('organization_announcements', id),
    changes: tables,
    success: 'Announcement deleted',
  })

export const toggleRead = ({ id, isRead }: Announcement, user_id: string) =>
  write({
    // The direction comes from isRead as last loaded: a read item loses its mark, an unread one
    // gets it.
    run: async () => {
      const reads = supabase.from('announcement_reads')
      const key = { announcement_id: id, user_id }
      dataOf(isRead ? await reads.delete().match(key) : await reads.upsert(key))
    },
    changes: tables,
  })
