/*
 * Reads and saves what a person wants to hear of in a workspace, and lists the kinds of notice
 * that can be muted. Reading and saving share one query key, by which a save names the data it
 * changes.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

type Stored = Row<'dealwright_notification_prefs'>
export type NoticePrefs = Pick<Stored, 'muted' | 'email_digest' | 'digest_frequency'>

/**
 * The keys are what the muted list stores. If one is renamed here, entries under the old key no
 * longer match its switch.
 */
export const noticeKinds = [
  { key: 'assigned', label: 'A deal becomes mine' },
  { key: 'mention', label: 'Somebody names me' },
  { key: 'reply', label: 'A customer answers' },
  { key: 'proposal', label: 'A proposal is answered' },
  { key: 'reminder', label: 'A deal of mine has gone quiet, or closes soon' },
  { key: 'import', label: 'An import is done' },
  { key: 'rule', label: 'What rules tell' },
  { key: 'failed', label: 'Something could not be sent' },
]

export const noticePrefs = (workspaceId: string) =>
  tableQuery<NoticePrefs>({
    key: ['dealwright-notice-prefs', workspaceId],
    tables: ['dealwright_notification_prefs'],
    // Without a row yet, nothing is muted and no digest is sent; 'daily' is merely what the choice
    // starts with.
    read: async () =>
      dataOf(
        await supabase
          .from('dealwright_notification_prefs')
          .select('muted, email_digest, digest_frequency')
          .eq('workspace_id', workspaceId)
          .maybeSingle(),
      ) ?? { muted: [], email_digest: false, digest_frequency: 'daily' },
  })

export const saveNoticePrefs = (workspaceId: string, userId: string, prefs: NoticePrefs) =>
  write({
    // An upsert, because the first save finds no row to update.
    run: async () => {
      dataOf(
        await supabase
          .from('dealwright_notification_prefs')
          .upsert({ ...prefs, workspace_id: workspaceId, user_id: userId }),
      )
    },
    changes: ['dealwright_notification_prefs'],
    expect: { key: noticePrefs(workspaceId).queryKey, update: () => prefs },
  })
