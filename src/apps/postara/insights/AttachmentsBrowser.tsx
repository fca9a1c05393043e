import { useInfiniteQuery } from '@tanstack/react-query'
import {
  Archive,
  AudioLines,
  File,
  FileText,
  Image,
  type LucideIcon,
  Sheet,
  Video,
} from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { displayNameOf } from '../parts/people.ts'
import { listTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { type MailMessage, messageColumns, readMessage } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { saveAttachment } from '../thread/MessageView.tsx'

type FileKind = 'images' | 'documents' | 'spreadsheets' | 'video' | 'audio' | 'archives' | 'other'

const kinds: readonly {
  kind: FileKind
  icon: LucideIcon
  color: string
  fits: (type: string, extension: string) => boolean
}[] = [
  {
    kind: 'images',
    icon: Image,
    color: '#db2777',
    fits: (type, end) =>
      type.startsWith('image/') || /^(png|jpe?g|gif|webp|svg|heic|bmp)$/.test(end),
  },
  {
    kind: 'documents',
    icon: FileText,
    color: '#2563eb',
    fits: (type, end) =>
      /pdf|word|opendocument\.text|rtf|text\/plain/.test(type) ||
      /^(pdf|docx?|odt|rtf|txt|md|pages)$/.test(end),
  },
  {
    kind: 'spreadsheets',
    icon: Sheet,
    color: '#059669',
    fits: (type, end) =>
      /excel|spreadsheet|csv/.test(type) || /^(xlsx?|csv|ods|numbers)$/.test(end),
  },
  { kind: 'video', icon: Video, color: '#9333ea', fits: (type) => type.startsWith('video/') },
  { kind: 'audio', icon: AudioLines, color: '#d97706', fits: (type) => type.startsWith('audio/') },
  {
    kind: 'archives',
    icon: Archive,
    color: '#ea580c',
    fits: (type, end) =>
      /zip|compressed|x-tar|x-7z/.test(type) || /^(zip|rar|7z|gz|tar)$/.test(end),
  },
  { kind: 'other', icon: File, color: '#64748b', fits: () => true },
]

/** What kind of file it is, by its type and name. */
export const attachmentKind = (contentType: string, filename: string) => {
  const extension = filename.split('.').at(-1)?.toLowerCase() ?? ''
  return kinds.find(({ fits }) => fits(contentType.toLowerCase(), extension))!
}

const pageSize = 100

/** Every file that came with a mail, the newest first. */
export default function AttachmentsBrowser() {
  const { t, locale } = useMailLocale()
  const { open } = useFrame()
  const { accountId } = useMailAccounts()
  const [shown, setShown] = useState<FileKind | 'all'>('all')
  const query = useInfiniteQuery({
    queryKey: ['postara', 'files', accountId],
    enabled: accountId !== null,
    initialPageParam: undefined as MailMessage | undefined,
    getNextPageParam: (last: MailMessage[]) => (last.length < pageSize ? undefined : last.at(-1)),
    queryFn: async ({ pageParam: before, signal }): Promise<MailMessage[]> => {
      let rows = supabase
        .from('postara_messages')
        .select(messageColumns)
        .eq('account_id', accountId!)
        .neq('attachments', '[]')
      if (before) {
        const { sent_at, id } = before
        rows = rows.or(`sent_at.lt."${sent_at}",and(sent_at.eq."${sent_at}",id.gt.${id})`)
      }
      const found = dataOf(
        await rows
          .order('sent_at', { ascending: false })
          .order('id')
          .limit(pageSize)
          .abortSignal(signal),
      )
      return (found as never[]).map(readMessage)
    },
  })
  const files = query.data?.pages.flat().flatMap((message) =>
    message.attachments.map((file) => ({
      ...file,
      kind: attachmentKind(file.content_type, file.filename),
      sender: message.from_name || displayNameOf(message.from_email),
      subject: message.subject,
      sentAt: message.sent_at ?? message.created_at,
      threadId: message.thread_id,
    })),
  )
  if (!accountId) return <NeedsMailbox />
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max gap-4 overflow-y-auto p-4">
      <SegmentedControl
        label={t('files.kind')}
        value={shown}
        onValueChange={setShown}
        options={[
          { value: 'all' as const, label: t('subheader.all') },
          ...kinds.map(({ kind }) => ({ value: kind, label: t(`files.${kind}`) })),
        ]}
      />
      <QueryView
        query={{ data: files, error: query.error, refetch: query.refetch }}
        failure={t('files.failed')}
        isEmpty={(all) => all.length === 0}
        empty={
          <EmptyState
            icon={File}
            title={t('files.emptyTitle')}
            description={t('files.emptyDesc')}
          />
        }
      >
        {(all) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
            {all
              .filter(({ kind }) => shown === 'all' || kind.kind === shown)
              .map((file) => {
                const Sign = file.kind.icon
                return (
                  <li
                    key={`${file.message_id}-${file.id}`}
                    className="grid gap-1 overflow-hidden rounded-lg border bg-card p-3"
                  >
                    <span
                      className="grid h-20 place-items-center rounded-md"
                      style={{ background: `${file.kind.color}1a`, color: file.kind.color }}
                    >
                      <Sign aria-hidden className="size-8" />
                    </span>
                    <span className="truncate font-medium" title={file.filename}>
                      {file.filename}
                    </span>
                    <span className="truncate text-muted-foreground text-xs">{file.sender}</span>
                    <span className="text-muted-foreground text-xs">
                      {formatFileSize(file.size_bytes)} · {listTime(file.sentAt, locale)}
                    </span>
                    <span className="flex gap-1">
                      <Button size="sm" variant="outline" onClick={() => saveAttachment(file)}>
                        {t('files.save')}
                      </Button>
                      <Button
                        size="sm"
                        variant="ghost"
                        onClick={() => void open(`all/${file.threadId}`)}
                      >
                        {t('files.openMail')}
                      </Button>
                    </span>
                  </li>
                )
              })}
          </ul>
        )}
      </QueryView>
      {query.hasNextPage && (
        <Button
          variant="outline"
          className="mx-auto"
          busy={query.isFetchingNextPage}
          onClick={() => query.fetchNextPage()}
        >
          {t('common.more')}
        </Button>
      )}
    </div>
  )
}
