/*
 * Shows a ticket's messages and history as one timeline, with failed and scheduled messages after
 * it. Messages and activities come from separate queries and are merged by time, then drawn as
 * message boxes or short sentences. A ref remembers the message count and whether the reader is
 * near the end; two layout effects use it to decide when to scroll down. Cancelling a later
 * message hands its text to the parent, but only once the cancelling has succeeded. Each message
 * also reports trouble with its delivery and offers its files.
 */
import { Bot, CircleAlert, Clock, Ellipsis, Lock, Paperclip } from 'lucide-react'
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useWholeHistory } from '#core/history/history.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LinkedText } from '#core/ui/LinkedText.tsx'
import { writeShortMoment } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useNow } from '../parts/useNow.ts'
import { useHelpdeskAgents } from '../records/agents.ts'

import { useHelpdesk } from '../records/desk.ts'
import {
  type Message,
  notifyCustomer,
  saveMessageFile,
  useTicketMessages,
} from '../records/messages.ts'
import { type ScheduledMessage, useScheduledMessages } from '../records/replyTools.ts'
import type { Ticket } from '../records/tickets.ts'
import { ActivitySentence } from './ActivitySentence.tsx'
import { writeWholeMoment } from './writeWholeMoment.ts'

interface ConversationProps {
  ticket: Ticket
  description: string
  /** Hears the text that won't go out later. */
  onWithdraw: (body: string, isInternal: boolean) => void
}

/** What was said about a ticket, and what was done, in its order. */
export function Conversation({ ticket, description, onWithdraw }: ConversationProps) {
  const { messages, query } = useTicketMessages(ticket.id)
  const activities = useWholeHistory(ticket.id)
  const { scheduledMessages, failedMessages, cancelScheduled } = useScheduledMessages(ticket.id)
  const { agentOf } = useHelpdeskAgents()
  // One moment for the whole render, so all ages in the list are measured from the same point.
  const now = new Date(useNow())
  const end = useRef<HTMLDivElement>(null)

  // Both sources are brought to one shape with a common time, and each entry fills either message
  // or activity; the rendering tells them apart by that. Times are compared as they are, without
  // parsing. At equal times the activity stands first, because activities come first in the array
  // and the sort is stable.
  const entries = useMemo(
    () =>
      [
        ...activities
          // A note stands here itself.
          .filter(({ event }) => event !== 'note')
          .map((activity) => ({ at: activity.created_at, activity, message: undefined })),
        ...messages.map((message) => ({ at: message.created_at, message, activity: undefined })),
      ].sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0)),
    [messages, activities],
  )
  // The latest word is what people came for. What was done arrives apart, and must not push it away.
  const later = scheduledMessages.length + failedMessages.length
  // Changes whenever something is added that could make the list longer. With 3 messages, 5
  // entries and 1 scheduled message it is "3 6". When that one is sent and becomes a message, the
  // sum stays 6 but the text becomes "4 6", so the effect still runs.
  const counts = `${messages.length} ${entries.length + later}`
  // A ref, since scrolling shouldn't render the list again. It starts at the end, so whatever
  // loads first scrolls down.
  const seen = useRef({ messages: 0, isAtEnd: true })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new makes it longer.
  useLayoutEffect(() => {
    // A new message scrolls down wherever the reader is. Anything else, such as an activity or a
    // scheduled message, follows only a reader who is already at the end and leaves one who
    // scrolled up in peace.
    if (messages.length > seen.current.messages || seen.current.isAtEnd) {
      end.current?.scrollIntoView({ block: 'end' })
    }
    // Written after each run, also when the count has fallen, so the next comparison starts from
    // what is shown now.
    seen.current.messages = messages.length
  }, [counts])
  // Nor may an answer that grows below cover it.
  const log = useRef<HTMLDivElement>(null)
  // The effect above reacts to new entries; this one reacts to the size of the log's own box,
  // which changes when its neighbours take or give room.
  useLayoutEffect(() => {
    // Where the browser or a test environment has no ResizeObserver, the list works without this
    // adjustment.
    if (!log.current || !globalThis.ResizeObserver) return
    const observer = new ResizeObserver(() => {
      // Read from the ref on each call, so the observer can be set up once and still know the
      // reader's latest position.
      if (seen.current.isAtEnd) end.current?.scrollIntoView({ block: 'end' })
    })
    observer.observe(log.current)
    // Ends the watching when the conversation leaves the page.
    return () => observer.disconnect()
  }, [])

  return (
    <div
      ref={log}
      role="log"
      aria-label="Conversation"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // Within 40 pixels still counts as the end. At a height of 1000 with 400 visible,
        // scrollTop 570 leaves 30 and counts; 500 leaves 100 and does not.
        seen.current.isAtEnd = scrollHeight - scrollTop - clientHeight < 40
      }}
      className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-4 py-4"
    >
      {query.error && !query.data && (
        <LoadFailure
          title="The conversation could not be loaded."
          error={query.error}
          onRetry={query.refetch}
        />
      )}
      {query.isLoading && <ListSkeleton items={3} />}
      {ticket.created_by && description && (
        <article className="rounded-lg border border-dashed px-3 py-2">
          <p className="text-muted-foreground text-xs">
            {agentOf(ticket.created_by)?.display_name ?? 'A colleague'} noted when it came in
          </p>
          <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
            <LinkedText>{description}</LinkedText>
          </p>
        </article>
      )}
      {entries.map(({ message, activity }) =>
        message ? (
          <MessageItem
            key={message.id}
            message={message}
            now={now}
            picture={agentOf(message.sender_id)?.avatar_url}
          />
        ) : (
          activity && (
            <p
              key={activity.id}
              title={writeWholeMoment(activity.created_at)}
              className="px-9 text-muted-foreground text-xs"
            >
              <bdi>{activity.actor_name ?? 'The helpdesk'}</bdi>{' '}
              <ActivitySentence entry={activity} /> · {timeAgo(activity.created_at, now)}
            </p>
          )
        ),
      )}
      {[...failedMessages, ...scheduledMessages].map((message) => (
        <LaterMessage
          key={message.id}
          message={message}
          onCancel={() =>
            cancelScheduled(message.id).then(
              () => onWithdraw(message.body, message.is_internal),
              // It has said so already.
              () => {},
            )
          }
        />
      ))}
      <div ref={end} />
    </div>
  )
}

interface LaterMessageProps {
  message: ScheduledMessage
  onCancel: () => void
}

/** What goes out by itself, or should have. Its text can always be taken back. */
function LaterMessage({ message, onCancel }: LaterMessageProps) {
  // Without the right to edit, the message is still shown but has no button to take it back.
  const { canEdit } = useHelpdesk()
  const { body, scheduled_for, sender_name, is_internal, error, status } = message
  // Decides the color, icon, sentence and button. An error alone doesn't mean failure: a message
  // that is still scheduled can carry one, and it is then given as the reason for the wait.
  const hasFailed = status === 'failed'
  const what = `${is_internal ? 'Note' : 'Answer'} by ${sender_name}`
  return (
    <article
      className={cn(
        'rounded-lg border border-dashed px-3 py-2',
        hasFailed && 'border-destructive/40',
      )}
    >
      <div
        className={cn(
          'flex items-center gap-2 text-xs',
          hasFailed ? 'text-destructive' : 'text-muted-foreground',
        )}
      >
        {hasFailed ? (
          <CircleAlert aria-hidden className="size-3.5 shrink-0" />
        ) : (
          <Clock aria-hidden className="size-3.5 shrink-0" />
        )}
        <span className="wrap-anywhere min-w-0 flex-1">
          {hasFailed
            ? `${what} for ${writeShortMoment(scheduled_for)} was not sent. ${error}`
            : `${what}, goes out ${writeShortMoment(scheduled_for)}${error ? `. It had to wait: ${error}` : ''}`}
        </span>
        {canEdit && (
          <Button variant="ghost" size="sm" onClick={onCancel}>
            {hasFailed ? 'Take the text back' : 'Cancel'}
          </Button>
        )}
      </div>
      <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
        {body}
      </p>
    </article>
  )
}

interface MessageItemProps {
  message: Message
  now: Date
  picture: string | null | undefined
}

function MessageItem({ message, now, picture }: MessageItemProps) {
  const { body, earlier, sender_type, is_internal, is_automatic, created_at, files } = message
  // A sender without a name is called "Customer" if the message came from one, and otherwise
  // counts as someone who left. The customer's address is shown beside it unless it is the name
  // already.
  const name = message.sender_name ?? (sender_type === 'customer' ? 'Customer' : 'Someone who left')
  // Kept per message and closed at first, so opening the earlier mails of one answer leaves the
  // others folded.
  const [isEarlierShown, setEarlierShown] = useState(false)
  // Used for the name line and the color of the box. Being internal is checked before it there, so
  // a note gets the warning tint whoever its sender is.
  const isCustomer = sender_type === 'customer'
  return (
    <article aria-label={`${name}${is_internal ? ', internal note' : ''}`} className="flex gap-2.5">
      <Avatar name={name} src={picture} className="mt-0.5" />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="font-medium">{name}</span>
          {isCustomer && message.sender_email && message.sender_email !== name && (
            <span className="truncate text-muted-foreground text-xs">{message.sender_email}</span>
          )}
          {is_internal && (
            <Badge tone="warning">
              <Lock aria-hidden className="size-3" />
              Internal note
            </Badge>
          )}
          {is_automatic && (
            <Badge>
              <Bot aria-hidden className="size-3" />
              Automatic
            </Badge>
          )}
          <time
            dateTime={created_at}
            title={writeWholeMoment(created_at)}
            className="text-muted-foreground text-xs"
          >
            {timeAgo(created_at, now)}
          </time>
        </p>
        {message.copied.length > 0 && (
          <p className="wrap-anywhere text-muted-foreground text-xs">
            Also sent to {message.copied.join(', ')}
          </p>
        )}
        <div
          className={cn(
            'mt-1 rounded-lg px-3 py-2',
            is_internal ? 'bg-warning-tint' : isCustomer ? 'bg-muted' : 'bg-primary-tint',
          )}
        >
          <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
            <LinkedText>{body}</LinkedText>
          </p>
          {earlier && (
            <>
              <IconButton
                icon={Ellipsis}
                label={isEarlierShown ? 'Hide the earlier mails' : 'Show the earlier mails'}
                size="icon-sm"
                variant="ghost"
                aria-expanded={isEarlierShown}
                className="mt-1 h-4 w-7"
                onClick={() => setEarlierShown(!isEarlierShown)}
              />
              {isEarlierShown && (
                <p className="wrap-anywhere mt-1 whitespace-pre-wrap border-l-2 pl-3 text-muted-foreground">
                  {earlier}
                </p>
              )}
            </>
          )}
        </div>
        {files.length > 0 && (
          <ul className="mt-1.5 flex flex-wrap gap-1.5">
            {files.map((file) => {
              // A file without a key has nothing stored to fetch: its button is disabled and the
              // title says where to find the file. A failed saving ends in a toast and leaves the
              // message as it was.
              const { id, file_name, file_size, file_key } = file
              return (
                <li key={id}>
                  <Button
                    variant="outline"
                    size="sm"
                    disabled={!file_key}
                    title={
                      file_key ? file_name : 'This file could not be kept. Open it in the mailbox.'
                    }
                    className="max-w-64"
                    onClick={() =>
                      saveMessageFile(message.workspace_id, file).catch((error: Error) =>
                        toast.error(`“${file_name}” can’t be saved`, {
                          description: error.message,
                        }),
                      )
                    }
                  >
                    <Paperclip aria-hidden />
                    <span className="truncate">{file_name}</span>
                    <span className="text-muted-foreground">{formatFileSize(file_size)}</span>
                  </Button>
                </li>
              )
            })}
          </ul>
        )}
        <Delivery message={message} />
      </div>
    </article>
  )
}

/**
 * Holds the delivery states that need a word to the reader. Partial makes each lookup possibly
 * undefined, which Delivery takes as nothing to report, so a new state stays silent until it gets
 * a sentence here.
 */
const words: Partial<Record<string, string>> = {
  no_address: 'Not sent: this customer has no e-mail address.',
  failed: 'This did not arrive.',
  bounced: 'This did not arrive: it came back.',
  dropped: 'This was not sent.',
  uncertain: 'It isn’t known whether this arrived.',
  held: 'The mail server is away. This is sent as soon as it is back.',
}

/** What became of an answer. One that arrived says nothing. */
function Delivery({ message }: { message: Message }) {
  const { canEdit } = useHelpdesk()
  const { delivery, delivery_error } = message
  // A message without a delivery state is looked up under the empty text, which has no entry, so
  // it shows nothing.
  const text = words[delivery ?? '']
  if (!text) return null
  // Held is a wait, not a failure: it keeps the quiet color and offers no "Send again", since its
  // sentence says that it still goes out. The other states are shown as errors, with that button
  // for those who may edit.
  const isHeld = delivery === 'held'
  return (
    <p
      className={cn(
        'mt-1 flex items-start gap-1.5 text-xs',
        isHeld ? 'text-muted-foreground' : 'text-destructive',
      )}
    >
      <CircleAlert aria-hidden className="mt-0.5 size-3.5 shrink-0" />
      <span className="wrap-anywhere min-w-0">
        {text} {delivery_error}
      </span>
      {canEdit && !isHeld && (
        <Button
          variant="link"
          size="sm"
          className="h-auto px-0"
          onClick={() => notifyCustomer(message)}
        >
          Send again
        </Button>
      )}
    </p>
  )
}
