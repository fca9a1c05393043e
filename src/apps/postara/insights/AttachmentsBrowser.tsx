/*
 * Lists the files found in an account's mails, page by page, as cards or rows and filtered by
 * kind. Pages hold mails, and each mail is flattened into one entry per attachment before anything
 * is shown. Filter and layout work on what is already loaded, while the button below the list
 * fetches the next page. In demo mode demoFiles takes the place of the stored entries from there
 * on.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { File, LayoutGrid, List } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { demoFiles } from '../demo/demoFiles.ts'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { displayNameOf } from '../parts/people.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { type MailMessage, messageColumns, readMessage } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { AttachmentCard, AttachmentRow, type FiledAttachment } from './AttachmentCard.tsx'
import { attachmentKind, type FileKind, fileKinds } from './fileKinds.ts'

/**
 * Counts mails and not files, so a page can yield more than 100 entries. The same number limits
 * the query and tells whether another page may follow; the two must stay equal.
 */
const pageSize = 100

/** Every file that came with a mail, the newest first. */
export default function AttachmentsBrowser() {
  const { t } = useMailLocale()
  const { open } = useFrame()
  const { accountId, demoMode } = useMailAccounts()
  const [shown, setShown] = useState<FileKind | 'all'>('all')
  // Only a stored true means the list; any other value falls back to cards.
  const [isList, setList] = useStoredValue('postara_files_list', (stored) => stored === true)
  const query = useInfiniteQuery({
    queryKey: ['postara', 'files', accountId],
    enabled: accountId !== null,
    initialPageParam: undefined as MailMessage | undefined,
    // A full page means there may be more, and its last mail becomes the cursor. With exactly 200
    // mails a third request comes back empty, and 0 being less than 100 ends the paging.
    getNextPageParam: (last: MailMessage[]) => (last.length < pageSize ? undefined : last.at(-1)),
    queryFn: async ({ pageParam: before, signal }): Promise<MailMessage[]> => {
      // Mails without attachments hold an empty JSON list, so comparing with that text leaves them
      // out on the server. Junk is left out as well.
      let rows = supabase
        .from('postara_messages')
        .select(messageColumns)
        .eq('account_id', accountId!)
        .neq('attachments', '[]')
        .neq('box', 'junk')
      if (before) {
        const { sent_at, id } = before
        // Continues after the cursor in the order used below: earlier mails, or mails of the same
        // moment with a greater id. If the last one was sent at 09:00 with id b, the next page
        // takes everything before 09:00 and, at 09:00, ids after b. An offset would repeat rows
        // when new mail arrives between two pages. The quotes keep the punctuation in a timestamp
        // from being read as filter syntax.
        rows = rows.or(`sent_at.lt."${sent_at}",and(sent_at.eq."${sent_at}",id.gt.${id})`)
      }
      // The id settles ties between equal times. The cursor condition relies on exactly this
      // order, newest first and then id ascending, so change both together or pages will skip or
      // repeat mails.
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
  // Stays undefined until the first page is there, which differs from an empty list. A mail with
  // three files gives three entries in a row, each carrying the same sender, subject and thread.
  const stored = query.data?.pages.flat().flatMap((message) =>
    message.attachments.map(
      (file): FiledAttachment => ({
        ...file,
        senderName: message.from_name || displayNameOf(message.from_email),
        senderEmail: message.from_email,
        subject: message.subject,
        sentAt: message.sent_at ?? message.created_at,
        threadId: message.thread_id,
      }),
    ),
  )
  const files = demoMode ? demoFiles : stored
  // Any chosen account is enough here, whereas the analytics and mood views ask for isOwn.
  if (!accountId && !demoMode) return <NeedsMailbox />
  // Runs in the browser over the loaded entries, so picking a kind sends no request. It serves
  // both as the test for emptiness and as the filter of the two lists.
  const isShown = ({ content_type, filename }: FiledAttachment) =>
    shown === 'all' || attachmentKind(content_type, filename).kind === shown
  const openMail = ({ threadId }: FiledAttachment) => void open(`all/${threadId}`)
  // The button for more sits outside QueryView, so older pages can still be fetched when none of
  // the loaded files is of the chosen kind. List keys join message id and file id, which tells
  // apart files of different mails that share an id.
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max grid-cols-[minmax(0,1fr)] gap-4 overflow-y-auto p-4">
      <div className="flex items-center gap-2">
        <div className="min-w-0 overflow-x-auto">
          <SegmentedControl
            label={t('files.kind')}
            value={shown}
            onValueChange={setShown}
            options={[
              { value: 'all' as const, label: t('subheader.all') },
              ...fileKinds.map(({ kind }) => ({ value: kind, label: t(`files.${kind}`) })),
            ]}
          />
        </div>
        <IconButton
          variant="ghost"
          icon={isList ? LayoutGrid : List}
          label={t(isList ? 'files.asCards' : 'files.asList')}
          className="ms-auto"
          onClick={() => setList(!isList)}
        />
      </div>
      <QueryView
        query={{ data: files, error: query.error, refetch: query.refetch }}
        failure={t('files.failed')}
        isEmpty={(all) => !all.some(isShown)}
        empty={
          <EmptyState
            icon={File}
            title={t('files.emptyTitle')}
            description={t('files.emptyDesc')}
          />
        }
      >
        {(all) =>
          isList ? (
            <ul className="divide-y rounded-lg border bg-card">
              {all.filter(isShown).map((file) => (
                <AttachmentRow
                  key={`${file.message_id}-${file.id}`}
                  entry={file}
                  onOpenMail={openMail}
                />
              ))}
            </ul>
          ) : (
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
              {all.filter(isShown).map((file) => (
                <AttachmentCard
                  key={`${file.message_id}-${file.id}`}
                  entry={file}
                  onOpenMail={openMail}
                />
              ))}
            </ul>
          )
        }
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
