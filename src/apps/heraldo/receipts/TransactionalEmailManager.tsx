/*
 * Lists the messages that programs had sent, searchable and in pages, and opens one in a dialog.
 * The search text goes through useSettled into the paged query, whose rows become
 * TransactionalMessageRow elements. A click on a row puts its message into the opened state, which
 * mounts the MessageDialog, and closing clears that state again. A failed message can be sent once
 * more from its row by those who may edit.
 */
import { CircleCheck, CircleHelp, CircleX, Clock, ReceiptText, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { retryMessage, type TransactionalMessage, transactionalMessages } from './messages.ts'

/**
 * Stands apart from the table below because it is used twice: as the look of the status "sent" and
 * as the fallback for a status that the table doesn't know.
 */
const sent = { tone: 'success' as Tone, icon: CircleCheck as Icon }
/**
 * The undefined in the type makes a lookup admit that a status may be missing, so that the
 * compiler asks for a fallback where a row reads it.
 */
const looks: Record<string, typeof sent | undefined> = {
  sent,
  queued: { tone: 'primary', icon: Clock },
  failed: { tone: 'destructive', icon: CircleX },
  bounced: { tone: 'destructive', icon: CircleX },
  uncertain: { tone: 'warning', icon: CircleHelp },
}
/**
 * Has classes for the four tones that occur in the looks above. A new tone there needs its line
 * here as well, since the type allows a gap and the compiler won't point it out.
 */
const ink: Partial<Record<Tone, string>> = {
  success: 'bg-success-tint text-success',
  primary: 'bg-primary-tint text-primary',
  destructive: 'bg-destructive-tint text-destructive',
  warning: 'bg-warning-tint text-warning',
}

/** Each receipt, reset link or confirmation that a program had sent. */
export default function TransactionalEmailManager() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const [search, setSearch] = useState('')
  // The field is bound to the raw search and the query to this text, so typing shows at once
  // whatever the query is doing. The empty state goes by the raw search too.
  const text = useSettled(search, 200)
  const { query, readOn } = transactionalMessages.usePages(workspaceId, {
    search: { text, columns: ['recipient_email', 'template_slug', 'subject'] },
  })
  // Keeps the message itself, not its id. The dialog therefore goes on showing the row as it was
  // when clicked, even if the list is read again meanwhile.
  const [opened, setOpened] = useState<TransactionalMessage>()
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search messages" value={search} onValueChange={setSearch} />
      </Toolbar>
      <QueryView
        query={query}
        failure="The messages could not be loaded."
        empty={
          <EmptyState
            icon={ReceiptText}
            title={search ? 'No messages found' : 'Nothing sent yet'}
            description={
              search
                ? undefined
                : 'Your shop or app sends receipts through here: with a template and a key.'
            }
            secondaryAction={
              search
                ? undefined
                : { label: 'How it works', onClick: () => open('integrations/external') }
            }
          />
        }
      >
        {(rows) => (
          <Card className="divide-y p-0">
            {rows.map((message) => (
              <TransactionalMessageRow
                key={message.id}
                message={message}
                canEdit={canEdit}
                onOpen={() => setOpened(message)}
              />
            ))}
          </Card>
        )}
      </QueryView>
      {readOn && (
        <Button variant="outline" className="self-center" onClick={() => void readOn()}>
          Show more
        </Button>
      )}
      {opened && <MessageDialog message={opened} onClose={() => setOpened(undefined)} />}
    </Page>
  )
}

interface TransactionalMessageRowProps {
  message: TransactionalMessage
  /**
   * Decides about sending again and nothing else: a message can be opened without it.
   */
  canEdit: boolean
  onOpen: () => void
}

export function TransactionalMessageRow(props: TransactionalMessageRowProps) {
  const { message, canEdit, onOpen } = props
  // A status without an entry, say "delivered", gets the green check of "sent", while the badge
  // still writes the status as it is stored.
  const { tone, icon: Icon } = looks[message.status] ?? sent
  // The row is the positioned parent for the invisible after-layer of the address button, which
  // covers it completely and makes a click anywhere open the message. The retry button has to be
  // relative with a z-index to lie above that layer, or its clicks would open the dialog instead.
  // It shows for "failed" alone, so a bounced or uncertain message offers no second sending.
  return (
    <div className="relative flex items-center gap-3 px-4 py-2.5 hover:bg-accent/50">
      <span className={`grid size-8 shrink-0 place-items-center rounded-md ${ink[tone]}`}>
        <Icon aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <button
            type="button"
            onClick={onOpen}
            className="min-w-0 truncate font-medium after:absolute after:inset-0"
          >
            {message.recipient_email}
          </button>
          <Badge tone={tone}>{message.status}</Badge>
        </p>
        <p className="truncate text-muted-foreground text-xs">
          <code>{message.template_slug ?? '—'}</code> • {message.subject} •{' '}
          {relativeTime(message.created_at)}
        </p>
      </div>
      {canEdit && message.status === 'failed' && (
        <IconButton
          icon={RotateCw}
          label={`Send to ${message.recipient_email} again`}
          variant="ghost"
          className="relative z-1"
          onClick={() => retryMessage(message.id)}
        />
      )}
    </div>
  )
}

/**
 * A moment that hasn't come is null and shows as a dash, so an unopened message still has its
 * figure for "Opened".
 */
const moment = (at: string | null) => (at ? writeMoment(at) : '—')

function MessageDialog({
  message,
  onClose,
}: {
  message: TransactionalMessage
  onClose: () => void
}) {
  // The dialog is open for as long as it is mounted, so the one change it can report is closing.
  // It disappears because the parent clears its state in onClose, not by a state of its own.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={message.subject}
      description={message.recipient_email}
    >
      <DialogBody className="flex flex-col gap-4 pb-5">
        {message.error_message && <Notice tone="destructive">{message.error_message}</Notice>}
        <FigureRow>
          <Figure label="Delivered" value={<small>{moment(message.delivered_at)}</small>} />
          <Figure label="Opened" value={<small>{moment(message.opened_at)}</small>} />
          <Figure label="Clicked" value={<small>{moment(message.clicked_at)}</small>} />
        </FigureRow>
        <p className="text-muted-foreground">
          Template <code>{message.template_slug ?? '—'}</code>, asked for{' '}
          {moment(message.created_at)}. What it was filled with isn’t shown: it may hold a link that
          opens an account.
        </p>
      </DialogBody>
    </Dialog>
  )
}
