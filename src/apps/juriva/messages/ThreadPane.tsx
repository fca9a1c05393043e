/*
 * Shows one thread: a header with channel, people and matter, the list of its messages, and a
 * reply box for those who may edit. ThreadPane loads the messages by thread id and hands each to
 * MessageItem, which works out side, files and state of delivery from that message and the
 * reader's id. Reply keeps the draft to itself and writes through `writeMessage`; it hands nothing
 * back to the pane, which shows whatever its list query holds. The channel settles both the badge
 * and the hint beside the send button.
 */
import { FileDown, MessageSquare } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { saveStoredFile } from '#core/files/saveStoredFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readList, readObject, readText } from '#lib/read.ts'
import type { NamedMatter } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type Message, messages, type Thread, writeMessage } from '../records/threads.ts'
import { channelOf } from './channels.ts'

interface ThreadPaneProps {
  thread: Thread
  /**
   * Id, title, number and client in that order; the header link shows number and title and builds
   * its address from the id.
   */
  matter: NamedMatter | undefined
  back?: ReactNode
  buttons?: ReactNode
}

/** One conversation, with room for the next word. */
export function ThreadPane({ thread, matter, back, buttons }: ThreadPaneProps) {
  const { canEdit, userId } = useJuriva()
  const { open } = useFrame()
  const { query } = messages.useList(thread.id)
  const { label, tone, hint } = channelOf(thread.channel)
  const end = useRef<HTMLDivElement>(null)
  const count = query.data?.length
  // Brings the bottom of the list into view after loading and whenever the number of messages
  // changes. A change that keeps the number leaves the reader's place alone, and without messages
  // nothing scrolls.
  useEffect(() => {
    if (count) end.current?.scrollIntoView({ block: 'end' })
  }, [count])
  // The set keeps a creator who also takes part from being named twice, and the filter drops empty
  // ids and the reader. With creator a and participants a, b and the reader, a and b remain.
  const colleagues = [...new Set([thread.created_by, ...thread.participants])].filter(
    (id) => id && id !== userId,
  )
  const person = usePeople(colleagues)
  // A recipient's name wins over the address, and colleagues are named only when both are null or
  // undefined. With nobody left the join gives an empty string, which hides the “with” part.
  const to =
    thread.recipient_name ??
    thread.recipient_email ??
    colleagues.map((id) => person(id).name).join(', ')
  return (
    <>
      <header className="flex items-center gap-2 border-b px-4 py-2.5">
        {back}
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-semibold">{thread.subject}</h2>
          <p className="flex items-center gap-2 truncate text-muted-foreground text-xs">
            <Badge tone={tone}>{label}</Badge>
            {to && <span className="truncate">with {to}</span>}
            {matter && (
              <button
                type="button"
                className="truncate text-primary hover:underline"
                onClick={() => open(`matter-detail/${matter[0]}`)}
              >
                {matter[2]} · {matter[1]}
              </button>
            )}
          </p>
        </div>
        {buttons}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto px-4 py-4">
        <QueryView
          query={query}
          failure="The messages could not be loaded."
          empty={<EmptyState icon={MessageSquare} title="Nothing was written yet" />}
        >
          {(all) => (
            <ol className="flex flex-col gap-4">
              {all.map((message) => (
                <MessageItem key={message.id} message={message} />
              ))}
            </ol>
          )}
        </QueryView>
        <div ref={end} />
      </div>
      {canEdit && <Reply thread={thread} hint={hint} />}
    </>
  )
}

/**
 * A state without an entry here is shown as it is stored, through the fallback in MessageItem.
 */
const deliveries: Record<string, string | undefined> = {
  waiting: 'On its way',
  sent: 'Sent',
  held: 'Waits for the mail server',
  failed: 'Did not arrive',
  bounced: 'Came back',
  dropped: 'Was not sent',
  uncertain: 'May not have arrived',
}

function MessageItem({ message }: { message: Message }) {
  const { userId } = useJuriva()
  const { shortMoment, moment } = useNotation()
  const { sender_id, sender_name, body, created_at, delivery, delivery_error } = message
  // Messages whose sender is `sample-you` count as the reader's own too, so they stand on the
  // right under “You”.
  const isOwn = sender_id === userId || sender_id === 'sample-you'
  // A missing delivery becomes an empty string and matches nothing. `waiting` and `held` stay out,
  // because neither says that the message failed.
  const hasFailed = ['failed', 'bounced', 'dropped', 'uncertain'].includes(delivery ?? '')
  const files = readList(message.files).map(readObject)
  return (
    <li className={cn('flex max-w-[85%] gap-2.5', isOwn && 'flex-row-reverse self-end')}>
      <Avatar name={sender_name} />
      <div className="min-w-0">
        <p className={cn('mb-1 text-muted-foreground text-xs', isOwn && 'text-right')}>
          {isOwn ? 'You' : sender_name} ·{' '}
          <time dateTime={created_at} title={moment(created_at)}>
            {shortMoment(created_at)}
          </time>
        </p>
        <p
          className={cn(
            'wrap-anywhere whitespace-pre-wrap rounded-lg px-3 py-2',
            isOwn ? 'bg-primary-tint' : 'border bg-card',
          )}
        >
          {body}
        </p>
        {files.map((file) => {
          const name = readText(file.name, 'File')
          // Without a key there is nothing to fetch by, so the button is disabled and its title
          // says why; the name then serves as the React key.
          const key = readText(file.key, '')
          return (
            <Button
              key={key || name}
              variant="outline"
              size="sm"
              className="mt-1 max-w-full"
              disabled={!key}
              title={key ? name : 'This file could not be kept. Ask for it once more.'}
              onClick={() =>
                saveStoredFile('juriva', message.workspace_id, key, name).catch((error: Error) =>
                  toast.error(`“${name}” can’t be saved`, { description: error.message }),
                )
              }
            >
              <FileDown aria-hidden /> <span className="truncate">{name}</span>
            </Button>
          )
        })}
        {delivery && (
          <p className={cn('mt-1 text-muted-foreground text-xs', hasFailed && 'text-destructive')}>
            {deliveries[delivery] ?? delivery}
            {delivery_error && `: ${delivery_error}`}
          </p>
        )}
      </div>
    </li>
  )
}

function Reply({ thread, hint }: { thread: Thread; hint: string }) {
  const [text, setText] = useState('')
  const send = async () => {
    // Ctrl+Enter gets here even while the Send button is disabled, so blank text has to be caught
    // here as well.
    if (!text.trim()) return { text: 'Write something first.' }
    await writeMessage(thread, text.trim())
    // Reached only when the write has succeeded; if it throws, the draft stays in the box.
    setText('')
  }
  return (
    <Form
      onSubmit={send}
      aria-label="Answer"
      className="gap-2 border-t p-3"
      {...(text.trim() && { 'data-dirty': '' })}
    >
      <Textarea
        aria-label="Your message"
        placeholder="Write a message…"
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          // Plain Enter keeps making a new line; only together with Ctrl or ⌘ does it send.
          if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
          event.preventDefault()
          // `requestSubmit` fires the submit event that leads to `send`; a form's plain `submit()`
          // would skip it.
          event.currentTarget.form?.requestSubmit()
        }}
      />
      <div className="flex items-center justify-between gap-3">
        <p className="text-muted-foreground text-xs">{hint}</p>
        <Button type="submit" disabled={!text.trim()}>
          Send
        </Button>
      </div>
    </Form>
  )
}
