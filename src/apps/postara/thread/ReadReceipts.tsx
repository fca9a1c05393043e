/*
 * Shows under a letter who opened it, on what kind of device and how often. Receipt rows read from
 * the table are gathered by recipient, while the sample mailbox leaves the query off and works its
 * openings out from the message itself. Both ways end in the same RecipientOpens list, so one
 * piece of markup serves them. With no openings, or while the rows are still loading, nothing is
 * rendered.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { demoAddress } from '../demo/demoThreads.ts'
import { deviceMarks } from '../parts/marks.ts'
import { wholeTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailMessage } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

type ReadReceipt = Pick<
  Row<'postara_read_receipts'>,
  'opened_at' | 'recipient_email' | 'user_agent'
>

export interface RecipientOpens {
  recipientEmail: string
  /**
   * Equal to lastOpenedAt when there was a single opening.
   */
  firstOpenedAt: Date
  lastOpenedAt: Date
  openCount: number
  /**
   * Judged by the latest opening alone, so it can change when somebody opens the letter again
   * elsewhere.
   */
  device: 'desktop' | 'mobile' | 'tablet'
  userAgent: string
}

/**
 * Tablets are tested first because an iPad's agent may also say "Mobile". An empty or unknown
 * agent counts as desktop.
 */
const deviceOf = (agent: string) =>
  /ipad|tablet/i.test(agent) ? 'tablet' : /mobi|iphone|android/i.test(agent) ? 'mobile' : 'desktop'

/** Who opened a letter and when, whoever did so last first. */
export function groupReceiptsByRecipient(receipts: readonly ReadReceipt[]): RecipientOpens[] {
  // Addresses that differ only in case share one group. Rows with a null or empty address all fall
  // together under 'unknown', which the list later shows as somebody.
  const groups = Map.groupBy(
    receipts,
    ({ recipient_email }) => recipient_email?.toLowerCase() || 'unknown',
  )
  return [...groups.values()]
    .map((opens) => {
      // Sorts a copy from oldest to newest, so the result doesn't depend on the order of the rows.
      // A group holds at least one row, which is why the assertions on its first and last entry
      // hold.
      const sorted = opens.toSorted((a, b) => Date.parse(a.opened_at) - Date.parse(b.opened_at))
      const last = sorted.at(-1)!
      return {
        recipientEmail: opens[0]!.recipient_email || 'unknown',
        firstOpenedAt: new Date(sorted[0]!.opened_at),
        lastOpenedAt: new Date(last.opened_at),
        openCount: opens.length,
        device: deviceOf(last.user_agent ?? '') as RecipientOpens['device'],
        userAgent: last.user_agent ?? '',
      }
    })
    .sort((a, b) => b.lastOpenedAt.getTime() - a.lastOpenedAt.getTime())
}

const hour = 3_600_000

/** Who might have opened the letters of the sample mailbox. */
export function sampleReadReceipts(
  messages: readonly Pick<MailMessage, 'from_email' | 'from_name' | 'to' | 'sent_at'>[],
): RecipientOpens[] {
  const isOwn = (email: string) => email === demoAddress
  const letters = messages.filter(
    ({ from_email, from_name }) => isOwn(from_email) || from_name === 'You',
  )
  // The lines below read letters[0], so an empty list has to leave here.
  if (letters.length === 0) return []
  const others = messages
    .flatMap(({ to, from_email }) => [...to.map(({ email }) => email), from_email])
    .filter((email) => !isOwn(email))
  // Takes at most five different addresses. The first opened the letter after 1 hour, 4 times, on
  // desktop; the second after 2 hours, 3 times, on mobile; the fifth after 5 hours and once, since
  // 4 - 4 is raised to 1.
  return [...new Set(others)].slice(0, 5).map((recipientEmail, at) => {
    const opened = new Date(Date.parse(letters[0]!.sent_at ?? '') + (at + 1) * hour)
    return {
      recipientEmail,
      firstOpenedAt: opened,
      lastOpenedAt: opened,
      openCount: Math.max(1, 4 - at),
      device: (['desktop', 'mobile', 'tablet'] as const)[at % 3]!,
      userAgent: '',
    }
  })
}

const receiptsQuery = ({ id, account_id }: MailMessage) =>
  tableQuery({
    key: ['postara-read-receipts', account_id, [id]],
    tables: ['postara_read_receipts'],
    // Newest first with a limit, so a letter with more than 200 openings is counted from its
    // latest 200.
    read: async () =>
      dataOf(
        await supabase
          .from('postara_read_receipts')
          .select('id, account_id, message_id, send_log_id, opened_at, recipient_email, user_agent')
          .match({ account_id, message_id: id })
          .order('opened_at', { ascending: false })
          .limit(200),
      ),
  })

/** When a letter was opened whose writer asked to know. */
export function ReadReceipts({ message }: { message: MailMessage }) {
  const { t, locale } = useMailLocale()
  const { demoMode } = useMailAccounts()
  const { data } = useQuery({ ...receiptsQuery(message), enabled: !demoMode })
  const opens = demoMode ? sampleReadReceipts([message]) : groupReceiptsByRecipient(data ?? [])
  if (opens.length === 0) return null
  return (
    <ul className="grid gap-1 text-muted-foreground text-xs">
      {opens.map(({ recipientEmail, lastOpenedAt, openCount, device }) => (
        <li key={recipientEmail} className="flex items-center gap-1.5">
          <DeviceMark device={device} />
          {t('receipts.opened', {
            who: recipientEmail === 'unknown' ? t('receipts.somebody') : recipientEmail,
            time: wholeTime(lastOpenedAt, locale),
            count: openCount,
          })}
          {' · '}
          {t(`receipts.${device}`)}
        </li>
      ))}
    </ul>
  )
}

function DeviceMark({ device }: Pick<RecipientOpens, 'device'>) {
  const Mark = deviceMarks[device]
  return <Mark aria-hidden className="size-3.5 shrink-0" />
}
