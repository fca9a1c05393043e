/*
 * Shows two kinds of waiting letters in one list: those held on this device, and below them the
 * sends that the server keeps for the mailbox. Device letters can be retried or deleted. A server
 * send is first flattened for display by toScheduledView; to edit it, it is cancelled on the
 * server and then rebuilt as a compose draft by partsOf. Which buttons a row offers depends on its
 * raw status, while badge and texts use the simplified one.
 */
import { Send, WifiOff } from 'lucide-react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readAddresses, writeAddress } from '#lib/mail/addresses.ts'
import { readObject, readText } from '#lib/read.ts'
import { type ComposeDraft, readFiles, splitQuote } from '../compose/composeDraft.ts'
import { useCompose } from '../compose/useCompose.ts'
import { wholeTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { DeliveryStatusMark } from './DeliveryStatusMark.tsx'
import { removeFromOutbox, retryFromOutbox, useOutbox } from './deviceOutbox.ts'
import { cancelSend, type ScheduledSend, sendAgain, sendNow, sends } from './sendMail.ts'
import { tellSent } from './tellSent.ts'

/**
 * The view has one status, pending, for both queued and sending. Code that must tell these two
 * apart has to look at the record itself.
 */
export interface ScheduledSendView {
  id: string
  to: string
  subject: string
  snippet: string
  scheduledFor: Date
  status: 'pending' | 'sent' | 'failed' | 'cancelled' | 'uncertain'
  lastError: string | null
}

/** What a list shows of a letter that leaves later, or was to leave. */
export function toScheduledView({
  id,
  payload,
  send_at,
  status,
  last_error,
}: ScheduledSend): ScheduledSendView {
  // The payload is stored JSON without a fixed type, so its fields go through readers before use.
  const { to, subject, body_html } = readObject(payload)
  const [first] = readAddresses(to)
  // Only the first recipient is named. Tags turn into spaces rather than vanish, so that
  // "<p>Hi</p><p>Ann</p>" becomes "Hi Ann" and not "HiAnn"; the doubled spaces are then merged and
  // the text is cut at 140 characters.
  return {
    id,
    to: first ? writeAddress(first) : '(no recipient)',
    subject: readText(subject, '') || '(no subject)',
    snippet: readText(body_html, '')
      .replace(/<[^>]*>/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
      .slice(0, 140),
    scheduledFor: new Date(send_at),
    status:
      status === 'queued' || status === 'sending'
        ? 'pending'
        : (status as ScheduledSendView['status']),
    lastError: last_error,
  }
}

/**
 * Keyed by the view's status, not the record's: a lookup with "queued" or "sending" would find
 * nothing.
 */
const tones = {
  pending: 'primary',
  sent: 'success',
  failed: 'destructive',
  uncertain: 'warning',
  cancelled: 'neutral',
} as const

/**
 * Undoes the packing of a letter for sending: the quoted mail is split from the body again, since
 * the composer takes it separately.
 */
const partsOf = ({ payload }: ScheduledSend): { draft: ComposeDraft; quote: string } => {
  const { to, cc, bcc, subject, body_html, attachments, reply_to_thread_id, reply_to_message_id } =
    readObject(payload)
  const title = readText(subject, '')
  const { body, quote } = splitQuote(readText(body_html, ''))
  // The mode is not stored but worked out. Without a message id it is new; with one, "Fw: Plan" or
  // "Fwd: Plan" makes a forward and "Re: Plan" a reply. The two reply ids are left out altogether
  // when they are not strings, as with null.
  const draft: ComposeDraft = {
    mode: !reply_to_message_id ? 'new' : /^fwd?:/i.test(title) ? 'forward' : 'reply',
    to: readAddresses(to),
    cc: readAddresses(cc),
    bcc: readAddresses(bcc),
    subject: title,
    body,
    attachments: readFiles(attachments),
    ...(typeof reply_to_thread_id === 'string' && { replyToThreadId: reply_to_thread_id }),
    ...(typeof reply_to_message_id === 'string' && { replyToMessageId: reply_to_message_id }),
  }
  return { draft, quote }
}

/** Letters that wait for their time or for a connection, and those that could not leave. */
export default function Outbox() {
  const { t, locale } = useMailLocale()
  const { user } = useAuth()
  const { accountId, demoMode } = useMailAccounts()
  const { restoreCompose } = useCompose()
  const { query } = sends.useList(demoMode ? null : accountId)
  const { items } = useOutbox()
  const takeBack = async (send: ScheduledSend) => {
    // Three outcomes: true means taken back, false means it was too late and says so, and
    // undefined stands for a call that failed. Callers go on only after true.
    const isBack = await cancelSend(send.id).catch(() => undefined)
    if (isBack === false) toast.info(t('scheduled.toast.cancelTooLate'))
    return isBack === true
  }
  /** It goes on as the draft that it was. */
  const edit = async (send: ScheduledSend) => {
    // The cancelling has to succeed before the composer opens, or the old letter could still leave
    // while its text is being changed.
    if (!(await takeBack(send))) return
    const { draft, quote } = partsOf(send)
    const isOwn = send.created_by === user?.id
    // The draft's id goes along only if the signed-in user made this send. Somebody else's letter,
    // or one without a draft, opens without an id and so is not tied to an existing draft.
    restoreCompose(draft, (isOwn && send.draft_id) || undefined, quote)
  }
  /** It is nowhere else. */
  const discard = async (id: string) => {
    const question = { title: t('compose.discard'), confirmLabel: t('common.delete') }
    if (await confirm({ ...question, destructive: true })) await removeFromOutbox(id)
  }
  const cancel = async (send: ScheduledSend) => {
    if (await takeBack(send)) toast.success(t('scheduled.toast.cancelOk'))
  }
  // Unfinished and failed sends all stay. A sent or cancelled one stays if it was scheduled, is
  // not automatic and is the newest of its draft: the list is sorted by creation, newest first, so
  // find meets that one first. If draft d1 was cancelled as s1 and then again as s2, just s2
  // shows. Without a draft_id find yields nothing, and the finished row is dropped.
  const data = demoMode
    ? []
    : query.data?.filter(
        ({ id, status, is_scheduled, payload, draft_id }, _, all) =>
          (status !== 'sent' && status !== 'cancelled') ||
          // The newest of those that one letter became.
          (is_scheduled &&
            !readObject(payload).automatic &&
            all.find((each) => draft_id && each.draft_id === draft_id)?.id === id),
      )
  // Device letters stand outside QueryView, so they show even while the server list is loading or
  // has failed. The empty state needs both lists to be empty.
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      {items.map((item) => (
        <div key={item.id} className="flex items-center gap-3 border-b px-4 py-2.5">
          <WifiOff aria-hidden className="size-4 shrink-0 text-warning" />
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium">
              {item.subject || t('list.noSubject')}
            </span>
            <span className="block truncate text-muted-foreground text-xs">
              {item.error ?? t('offline.waits')}
            </span>
          </span>
          <Button variant="ghost" size="sm" onClick={() => retryFromOutbox(item)}>
            {t('scheduled.sendNow')}
          </Button>
          <Button variant="ghost" size="sm" onClick={() => discard(item.id)}>
            {t('common.delete')}
          </Button>
        </div>
      ))}
      <QueryView
        query={{ ...query, data }}
        failure={t('scheduled.failed')}
        isEmpty={(rows) => rows.length === 0 && items.length === 0}
        empty={
          <EmptyState
            icon={Send}
            title={t('scheduled.emptyTitle')}
            description={t('scheduled.emptyDesc')}
          />
        }
      >
        {(rows) =>
          rows.map((send) => {
            const shown = toScheduledView(send)
            // These two can be sent again or dismissed. A send that is in the middle of leaving is
            // neither queued nor over, so its row has no buttons.
            const isOver = shown.status === 'failed' || shown.status === 'uncertain'
            return (
              <div key={send.id} className="flex flex-wrap items-center gap-3 border-b px-4 py-2.5">
                <DeliveryStatusMark status={send.status} />
                <span className="min-w-0 flex-1 basis-80">
                  <span className="flex items-center gap-2">
                    <span className="truncate font-medium">{shown.subject}</span>
                    <Badge tone={tones[shown.status]}>
                      {t(`scheduled.status.${shown.status}`)}
                    </Badge>
                  </span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {shown.to} · {wholeTime(shown.scheduledFor, locale)}
                  </span>
                  {shown.lastError && (
                    <span className="block text-destructive text-xs">{shown.lastError}</span>
                  )}
                </span>
                {send.status === 'queued' && (
                  <Button
                    variant="ghost"
                    size="sm"
                    onClick={() =>
                      sendNow(send).then(tellSent, (error: Error) =>
                        toast.error(t('send.failed'), { description: error.message }),
                      )
                    }
                  >
                    {t('scheduled.sendNow')}
                  </Button>
                )}
                {isOver && (
                  <Button variant="ghost" size="sm" onClick={() => sendAgain(send.id)}>
                    {t('scheduled.sendAgain')}
                  </Button>
                )}
                {(isOver || send.status === 'queued') && (
                  <>
                    {!readObject(send.payload).automatic && (
                      <Button variant="ghost" size="sm" onClick={() => edit(send)}>
                        {t('scheduled.edit')}
                      </Button>
                    )}
                    <Button variant="ghost" size="sm" onClick={() => cancel(send)}>
                      {t(isOver ? 'scheduled.dismiss' : 'scheduled.cancel')}
                    </Button>
                  </>
                )}
              </div>
            )
          })
        }
      </QueryView>
    </div>
  )
}
