import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { readBoolean, readList, readObject, readText } from '#lib/read.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailAccount } from '../records/mail.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { t } from '../texts/useMailLocale.tsx'
import { type AlertPrefs, filterAlertMessages } from './alerts.ts'

/** Each call listens to the mailbox for a little longer than this. */
const rhythm = 50_000
const newsAge = 3_600_000

export const readAlertPrefs = ({ alerts }: MailAccount): AlertPrefs => {
  const stored = readObject(alerts)
  return {
    enabled: readBoolean(stored.enabled, true),
    mute_until: readText(stored.mute_until, '') || null,
    only_unread: readBoolean(stored.only_unread, true),
    muted_senders: readList(stored.muted_senders).map(String),
  }
}

/** Whether somebody wants to be left alone at this hour. The time may pass midnight. */
export function isQuietHour(now: Date, start: string, end: string): boolean {
  const at = `${String(now.getHours()).padStart(2, '0')}:${String(now.getMinutes()).padStart(2, '0')}`
  return start <= end ? at >= start && at < end : at >= start || at < end
}

/** Brings new mail as it comes, for as long as the app is open, and tells of it where nobody looks. */
export function useNewMail(): void {
  const { accountId, accounts, setActiveAccountId } = useMailAccounts()
  const { user } = useAuth()
  const { preferences } = useMailPreferences()
  const navigate = useNavigate()
  // Whichever mailbox is shown, somebody's own ones tell, too.
  const telling = accounts.filter(({ id, user_id }) => id === accountId || user_id === user?.id)
  const latest = useRef({ telling, preferences, navigate, setActiveAccountId })
  latest.current = { telling, preferences, navigate, setActiveAccountId }
  useEffect(() => {
    if (!accountId) return
    let lastSeq: number | undefined
    const tell = async () => {
      const { data } = await supabase
        .from('postara_messages')
        .select(
          'id, seq, thread_id, account_id, is_read, from_email, from_name, subject, postara_threads!inner (is_muted)',
        )
        .match({ box: 'inbox', is_sent: false })
        .in(
          'account_id',
          latest.current.telling.map(({ id }) => id),
        )
        // Years of mail come in after a mailbox was connected, and none of it is news.
        .gt('sent_at', new Date(Date.now() - newsAge).toISOString())
        .order('seq', { ascending: false })
        .limit(5)
      const newest = data?.[0]?.seq
      const before = lastSeq
      lastSeq = Math.max(newest ?? 0, before ?? 0)
      const { telling: boxes, preferences: wishes } = latest.current
      if (before === undefined || !document.hidden || !wishes.desktopNotifications) return
      if (
        wishes.quietHoursEnabled &&
        isQuietHour(new Date(), wishes.quietHoursStart, wishes.quietHoursEnd)
      )
        return
      const fresh = (data ?? []).filter(({ seq }) => seq > before)
      const muted = fresh
        .filter(({ postara_threads }) => postara_threads.is_muted)
        .map(({ thread_id }) => thread_id)
      for (const mail of filterAlertMessages(fresh, {
        mutedThreadIds: new Set(muted),
        prefsByAccount: new Map(boxes.map((each) => [each.id, readAlertPrefs(each)])),
      })) {
        if (!('Notification' in globalThis) || Notification.permission !== 'granted') return
        const note = new Notification(mail.from_name || mail.from_email, {
          body: mail.subject || t('list.noSubject'),
          silent: !wishes.soundEnabled,
          tag: mail.id,
        })
        note.onclick = () => {
          window.focus()
          latest.current.setActiveAccountId(mail.account_id)
          void latest.current.navigate(`/postara/inbox/${mail.thread_id}`)
        }
      }
    }
    const ask = () => {
      // A mailbox that can't be read says so on its own row.
      callFunction('postara-sync', { accountId, listens: true })
        .then(() => refreshTables(['postara_threads', 'postara_accounts']))
        .catch(() => refreshTables(['postara_accounts']))
        .finally(tell)
    }
    ask()
    const timer = setInterval(ask, rhythm)
    const looking = setInterval(() => document.hidden && void tell(), 15_000)
    return () => {
      clearInterval(timer)
      clearInterval(looking)
    }
  }, [accountId])
}
