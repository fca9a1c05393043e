import { useMemo } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { useCompose } from '../compose/useCompose.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { blocklist } from '../records/blocklist.ts'
import type { MailThread } from '../records/mail.ts'
import { actOnThreads, noteThreads, type ThreadAction } from '../records/threads.ts'
import { t } from '../texts/useMailLocale.tsx'

export type ThreadCommands = ReturnType<typeof useThreadCommands>

/** The last thing that can be taken back with "z". */
let undoLast: (() => void) | undefined

/** Everything that people do to threads, for rows, keys, menus and the open thread alike. */
export function useThreadCommands(onGone?: (threads: readonly MailThread[]) => void) {
  const { accountId, demoMode } = useMailAccounts()
  const { openCompose } = useCompose()
  return useMemo(() => {
    const needsMailbox = () => {
      toast.message(t('demo.needsMailbox'))
      return false
    }
    const act = async (threads: readonly MailThread[], action: ThreadAction, at?: Date) => {
      if (demoMode || !accountId) return needsMailbox()
      // A failure has told itself, and the lists are as they were.
      return actOnThreads(accountId, threads, action, at).then(
        () => true,
        () => false,
      )
    }
    /** For what takes threads out of the list: it can be taken back. */
    const leave =
      (
        action: ThreadAction,
        back: ThreadAction,
        text: 'archived' | 'trashed' | 'junked' | 'snoozed',
      ) =>
      async (threads: readonly MailThread[], at?: Date) => {
        if (demoMode) return void needsMailbox()
        onGone?.(threads)
        if (!(await act(threads, action, at))) return
        const undo = () => {
          undoLast = undefined
          toast.dismiss(notice)
          void act(threads, back)
        }
        undoLast = undo
        const notice = toast.success(t(`toast.${text}`, { count: threads.length }), {
          action: { label: t('common.undo'), onClick: undo },
        })
      }
    return {
      archive: leave('archive', 'unarchive', 'archived'),
      trash: leave('trash', 'untrash', 'trashed'),
      junk: leave('junk', 'not_junk', 'junked'),
      snooze: leave('snooze', 'unsnooze', 'snoozed'),
      act,
      star: (threads: readonly MailThread[]) =>
        act(threads, threads.every(({ is_starred }) => is_starred) ? 'unstar' : 'star'),
      /** Gives whether it is noted. */
      note: async (threads: readonly MailThread[], notes: Parameters<typeof noteThreads>[2]) => {
        if (demoMode || !accountId) return needsMailbox()
        return noteThreads(accountId, threads, notes).then(
          () => true,
          () => false,
        )
      },
      /** New mail from this address goes to the trash. */
      block: async (pattern: string) => {
        if (demoMode || !accountId) return toast.success(t('blocklist.toastDemo'))
        const row = { account_id: accountId, pattern, pattern_type: 'email', reason: 'manual' }
        await blocklist.add(row).then(
          () => toast.success(t('blocklist.toastBlockedSender')),
          () => {},
        )
      },
      reply: (thread: MailThread) => openCompose('reply', thread),
      replyAll: (thread: MailThread) => openCompose('reply_all', thread),
      forward: (thread: MailThread) => openCompose('forward', thread),
      undo: () => undoLast?.(),
    }
  }, [accountId, demoMode, openCompose, onGone])
}
