/*
 * Draws one mail attachment in two shapes, a card for the grid and a row for the list, which
 * AttachmentsBrowser switches between. Both take the same entry, get their icon and colour from
 * attachmentKind, and share the sender line and the two commands. Saving is done here through
 * saveAttachment, while opening the mail is handed back to the caller.
 */
import { Download, Mail } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { listTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailAttachment } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { saveAttachment } from '../thread/MessageView.tsx'
import { attachmentKind } from './fileKinds.ts'

/** A file with the mail that brought it. */
export interface FiledAttachment extends MailAttachment {
  /**
   * AttachmentsBrowser fills this with the name from the mail, or one derived from the address
   * when that is empty.
   */
  senderName: string
  senderEmail: string
  /**
   * May be empty; the row then shows the text for a missing subject, and the card leaves the
   * subject out altogether.
   */
  subject: string
  /**
   * The time the mail was sent, or the time its record was created when no sending time is known.
   */
  sentAt: string
  /**
   * Ends up in the path that opens the mail, so it has to be the thread's id and not the
   * message's.
   */
  threadId: string
}

interface AttachmentProps {
  entry: FiledAttachment
  /**
   * Gets the whole entry back, so one handler can serve every card and row in a list.
   */
  onOpenMail: (entry: FiledAttachment) => void
}

/**
 * Takes one to five letters or digits after the last dot, in capitals: "report.pdf" gives PDF and
 * "archive.tar.gz" gives GZ. "README" has no dot and "notes.backup2" has seven characters after
 * it, so both give undefined and the card shows no tag.
 */
const extensionOf = (filename: string) => /\.([a-z0-9]{1,5})$/i.exec(filename)?.[1]?.toUpperCase()

function Commands({ entry, onOpenMail }: AttachmentProps) {
  const { t } = useMailLocale()
  const { demoMode } = useMailAccounts()
  // Demo mode offers neither saving nor opening, in the card and the row alike. The check stands
  // after the hooks because they must run on every render.
  if (demoMode) return null
  return (
    <>
      <IconButton
        variant="ghost"
        size="icon-sm"
        icon={Download}
        label={t('files.save')}
        onClick={() => saveAttachment(entry)}
      />
      <IconButton
        variant="ghost"
        size="icon-sm"
        icon={Mail}
        label={t('files.openMail')}
        onClick={() => onOpenMail(entry)}
      />
    </>
  )
}

const Sender = ({ entry }: { entry: FiledAttachment }) => (
  <span className="flex min-w-0 items-center gap-1.5 text-muted-foreground text-xs">
    <MailAvatar email={entry.senderEmail} name={entry.senderName} className="size-5 text-[9px]" />
    <span className="truncate">{entry.senderName}</span>
  </span>
)

export function AttachmentCard({ entry, onOpenMail }: AttachmentProps) {
  const { locale } = useMailLocale()
  // The icon is renamed with a capital because JSX takes a lower-case tag for an HTML element.
  const { icon: Sign, color } = attachmentKind(entry.content_type, entry.filename)
  // The two added hex digits are an alpha of about a tenth (26 of 255), giving a pale ground under
  // the full-strength icon. This works only with a colour written as # and six hex digits; a name
  // or a var() would make the background invalid.
  const tint = { background: `${color}1a`, color }
  const extension = extensionOf(entry.filename)
  return (
    <li className="grid gap-1.5 overflow-hidden rounded-lg border bg-card p-3">
      <span className="relative grid h-20 place-items-center rounded-md" style={tint}>
        <Sign aria-hidden className="size-8" />
        {extension && (
          <span className="absolute end-1.5 top-1.5 rounded bg-card px-1 font-medium text-2xs text-muted-foreground">
            {extension}
          </span>
        )}
      </span>
      <span className="truncate font-medium" title={entry.filename}>
        {entry.filename}
      </span>
      <Sender entry={entry} />
      <span className="flex h-7 items-center text-muted-foreground text-xs">
        <span className="me-auto truncate">
          {formatFileSize(entry.size_bytes)} · {listTime(entry.sentAt, locale)}
        </span>
        <Commands entry={entry} onOpenMail={onOpenMail} />
      </span>
    </li>
  )
}

/**
 * Unlike the card, the row shows the subject and has fixed widths for sender, size and time, so
 * that these line up from row to row. On narrower screens the sender goes first and then the time;
 * the size and the commands stay.
 */
export function AttachmentRow({ entry, onOpenMail }: AttachmentProps) {
  const { t, locale } = useMailLocale()
  const { icon: Sign, color } = attachmentKind(entry.content_type, entry.filename)
  return (
    <li className="flex items-center gap-3 px-3 py-2">
      <span
        className="grid size-9 shrink-0 place-items-center rounded-md"
        style={{ background: `${color}1a`, color }}
      >
        <Sign aria-hidden className="size-4" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{entry.filename}</span>
        <span className="block truncate text-muted-foreground text-xs">
          {entry.subject || t('list.noSubject')}
        </span>
      </span>
      <span className="w-40 max-md:hidden">
        <Sender entry={entry} />
      </span>
      <span className="w-16 text-end text-muted-foreground text-xs tabular-nums">
        {formatFileSize(entry.size_bytes)}
      </span>
      <span className="w-16 text-end text-muted-foreground text-xs max-sm:hidden">
        {listTime(entry.sentAt, locale)}
      </span>
      <Commands entry={entry} onOpenMail={onOpenMail} />
    </li>
  )
}
