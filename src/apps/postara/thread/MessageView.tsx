/*
 * Draws one mail of a thread: a header that folds and unfolds it and, while it is open, its signs,
 * body, translation, attachments and reactions. The parent decides which mail is open and what an
 * answer does; the view only calls onToggle and onAnswer. The body comes from pageQuery as HTML,
 * which is sanitized before it goes into a frame, and plain words stand in where there is no HTML.
 * Pictures from outside wait for a press or for the reader's privacy setting. Attachments are
 * fetched only when their button is pressed.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Forward, ImageOff, MailX, Paperclip, Reply, ReplyAll } from 'lucide-react'
import { useMemo, useState } from 'react'
import { openFunction } from '#core/data/functions.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { MailFrame } from '#core/mail/MailFrame.tsx'
import { wantsOutsidePictures } from '#core/mail/mailPage.ts'
import { sanitizeEmailHtml } from '#core/mail/sanitizeEmailHtml.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LinkedText } from '#core/ui/LinkedText.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { writeAddress } from '#lib/mail/addresses.ts'
import { readMailto } from '#lib/mail/readMailto.ts'
import { splitMail } from '#lib/support/splitMail.ts'
import { bareSubject } from '../compose/composeDraft.ts'
import { useCompose } from '../compose/useCompose.ts'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { listTime, wholeTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailAttachment, MailMessage } from '../records/mail.ts'
import { pageQuery } from '../records/threads.ts'
import { usePrivacy } from '../settings/privacy.ts'
import { t as text, useMailLocale } from '../texts/useMailLocale.tsx'
import { MessageReactions } from './MessageReactions.tsx'
import { MessageSigns } from './MessageSigns.tsx'
import { MessageTranslation } from './MessageTranslation.tsx'
import { ReadReceipts } from './ReadReceipts.tsx'

interface MessageViewProps {
  message: MailMessage
  /** The thread's; a mail that goes on under another one shows its own. */
  subject: string
  isOpen: boolean
  /** None for the last one, which stays open. */
  onToggle?: () => void
  /**
   * The view passes the mode alone, so the parent has to know which mail it is for.
   */
  onAnswer: (mode: 'reply' | 'reply_all' | 'forward', text?: string) => void
}

/** One mail of a thread. */
export function MessageView({ message, subject, isOpen, onToggle, onAnswer }: MessageViewProps) {
  const { t, locale } = useMailLocale()
  // With || an empty name falls back to the address too, which ?? wouldn't do.
  const name = message.from_name || message.from_email
  // The title on hover lists all of them through writeAddress, folded or open; the open header
  // shows names or else addresses, and a dash when there is nobody.
  const recipients = [...message.to, ...message.cc, ...message.bcc]
  // What stands under isOpen is mounted only then: a folded mail doesn't ask for its page here,
  // and folding one drops its reactions and the press that showed its pictures. The mail's own
  // subject appears only when bareSubject makes it differ from the thread's, so the thread's has
  // to come in bare.
  return (
    <article className="rounded-lg border bg-card">
      <header className="flex items-start gap-3 px-3 py-2.5">
        <MailAvatar email={message.from_email} name={message.from_name} />
        <button
          type="button"
          disabled={!onToggle}
          aria-expanded={isOpen}
          onClick={onToggle}
          className="min-w-0 flex-1 text-start"
        >
          <span className="flex items-baseline gap-2">
            <span className="truncate font-medium">{name}</span>
            {message.box === 'junk' && <Badge tone="warning">{t('folder.junk')}</Badge>}
            {message.box === 'trash' && <Badge>{t('folder.trash')}</Badge>}
            {isOpen && message.from_name && (
              <span className="truncate text-muted-foreground text-xs max-sm:hidden">
                {message.from_email}
              </span>
            )}
          </span>
          <span
            className="block truncate text-muted-foreground text-xs"
            title={recipients.map(writeAddress).join(', ')}
          >
            {isOpen
              ? t('thread.to', {
                  people:
                    recipients.map(({ name: each, email }) => each || email).join(', ') || '—',
                })
              : message.snippet}
          </span>
        </button>
        <time
          className="shrink-0 text-muted-foreground text-xs tabular-nums"
          title={wholeTime(message.sent_at, locale)}
        >
          {message.sent_at ? listTime(message.sent_at, locale) : t('thread.draft')}
        </time>
        {isOpen && (
          <span className="-my-1 flex shrink-0">
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={Reply}
              label={t('threadMenu.reply')}
              onClick={() => onAnswer('reply')}
            />
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={ReplyAll}
              label={t('threadMenu.replyAll')}
              onClick={() => onAnswer('reply_all')}
            />
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={Forward}
              label={t('threadMenu.forward')}
              onClick={() => onAnswer('forward')}
            />
          </span>
        )}
      </header>
      {isOpen && (
        <div className="grid grid-cols-[minmax(0,1fr)] gap-3 px-3 pb-3">
          {message.subject && bareSubject(message.subject) !== subject && (
            <p className="break-words font-medium">{message.subject}</p>
          )}
          <MessageSigns message={message} />
          <MessageBody message={message} />
          <MessageTranslation message={message} />
          {message.leave_link && (
            // As its sender names it in the head, where nobody has to look for it.
            <a
              href={message.leave_link}
              target="_blank"
              rel="noopener noreferrer"
              className={cn(buttonClass('ghost', 'sm'), 'w-fit')}
            >
              <MailX aria-hidden />
              {t('thread.leaveList')}
            </a>
          )}
          {message.attachments.length > 0 && <Attachments files={message.attachments} />}
          {message.is_sent && <ReadReceipts message={message} />}
          <MessageReactions />
        </div>
      )}
    </article>
  )
}

/** The mail as its sender made it, in a frame of its own; until that is here, or where it has none, its words. */
function MessageBody({ message }: { message: MailMessage }) {
  const { t } = useMailLocale()
  const { demoMode } = useMailAccounts()
  const { openCompose } = useCompose()
  const showsPictures = usePrivacy('remoteImages')
  const [isPressed, setPressed] = useState(false)
  // In demo mode the page isn't asked for, and the words of the message record have to do.
  const { data, error, refetch } = useQuery({ ...pageQuery(message.id), enabled: !demoMode })
  // Worked out once for each loaded page and not at every render. The frame gets this result,
  // never data.html itself.
  const html = useMemo(() => (data?.html ? sanitizeEmailHtml(data.html) : ''), [data])
  // Asks the sanitized page and not the raw one, so the notice doesn't speak of pictures that were
  // already taken out.
  const wantsPictures = useMemo(() => wantsOutsidePictures(html), [html])
  // Either is enough: the press holds for this mail while it is mounted, the setting for all
  // mails.
  const hasPictures = isPressed || showsPictures
  if (html) {
    return (
      <>
        {wantsPictures && !hasPictures && (
          <p className="flex items-center gap-2 rounded-md bg-muted px-3 py-1.5 text-xs">
            <ImageOff aria-hidden className="size-4 shrink-0" />
            <span className="flex-1">{t('thread.picturesHeld')}</span>
            <Button variant="ghost" size="sm" onClick={() => setPressed(true)}>
              {t('thread.showPictures')}
            </Button>
          </p>
        )}
        <MailFrame
          html={html}
          pictures={data?.pictures}
          hasOutsidePictures={hasPictures}
          // Who passes a mail on means what stands below.
          earlierLabel={isPassedOn.test(message.subject) ? undefined : t('thread.showEarlier')}
          title={t('thread.mailOf', { name: message.from_name || message.from_email })}
          onWriteTo={(link) => openCompose('new', undefined, readMailto(link))}
        />
      </>
    )
  }
  // Reached without HTML. The record's words show while the page loads and also when loading
  // fails, so an error is seen only if there are no words at all.
  const plain = data?.text || message.body_text
  if (plain) return <PlainBody text={plain} />
  if (error) return <LoadFailure title={t('thread.bodyFailed')} error={error} onRetry={refetch} />
  // A page that came without content is an empty mail. Demo mode loads none, so a skeleton would
  // never go away there.
  return data || demoMode ? (
    <p className="text-muted-foreground">{t('thread.empty')}</p>
  ) : (
    <Skeleton className="h-24 w-full" />
  )
}

/**
 * Fits Fw:, Fwd: and the like at the very beginning, in capitals or not and with white space
 * before the colon: "FWD : Plan" fits, "Re: Fwd: Plan" doesn't. It has no g flag, with which test
 * would carry its position from one mail to the next.
 */
const isPassedOn = /^\s*(fwd?|wg|tr|rv)\s*:/i

/** Earlier mails that stand below it are folded. */
function PlainBody({ text: whole }: { text: string }) {
  const { t } = useMailLocale()
  // Cut into this mail's own words and the earlier ones; without earlier ones there is no button.
  const { text: own, earlier } = useMemo(() => splitMail(whole), [whole])
  // Stays as it is when the page's text takes the place of the record's, since the component
  // remains mounted.
  const [isWhole, setWhole] = useState(false)
  return (
    <div className="grid justify-items-start gap-2">
      <p className="w-full max-w-prose whitespace-pre-wrap break-words [unicode-bidi:plaintext]">
        <LinkedText>{own}</LinkedText>
      </p>
      {earlier && (
        <Button
          variant="secondary"
          size="sm"
          aria-expanded={isWhole}
          onClick={() => setWhole(!isWhole)}
        >
          {t(isWhole ? 'thread.hideEarlier' : 'thread.showEarlier')}
        </Button>
      )}
      {isWhole && (
        <p className="w-full whitespace-pre-wrap break-words border-s-2 ps-3 text-muted-foreground">
          <LinkedText>{earlier}</LinkedText>
        </p>
      )}
    </div>
  )
}

/**
 * Fetches one attachment, named by its mail and its part together, and hands it to saveFile. It is
 * no component and can't use the hook, so it takes the plain t, imported as text. A failure ends
 * in a toast and the promise still resolves, so callers need no catch of their own.
 */
export async function saveAttachment({ message_id, id, filename }: MailAttachment): Promise<void> {
  try {
    const { signal } = new AbortController()
    const response = await openFunction('postara-file', { messageId: message_id, part: id }, signal)
    // The whole file is in memory as a blob before it is saved.
    saveFile(filename, await response.blob())
  } catch (error) {
    toast.error(text('thread.fileFailed'), { description: (error as Error).message })
  }
}

/**
 * The ids are the React keys, so they have to differ within one mail.
 */
const Attachments = ({ files }: { files: readonly MailAttachment[] }) => (
  <ul className="flex flex-wrap gap-2">
    {files.map((file) => (
      <li key={file.id}>
        <Button variant="outline" className="max-w-72" onClick={() => saveAttachment(file)}>
          <Paperclip aria-hidden />
          <span className="truncate">{file.filename}</span>
          <span className="text-muted-foreground text-xs">{formatFileSize(file.size_bytes)}</span>
          <Download aria-hidden />
        </Button>
      </li>
    ))}
  </ul>
)
