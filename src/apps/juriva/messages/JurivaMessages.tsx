/*
 * Shows conversations as a list beside the one that is open, or one of the two at a time where the
 * view is narrow. Search and channel narrow the query itself, whereas inbox, starred and archived
 * are sorted out here from the user's marks on the rows already loaded. The open conversation is
 * named by the route and read by a query of its own, so narrowing the list does not close it.
 * Opening an unread one in a visible window marks it as read.
 */
import { Archive, ChevronLeft, MessagesSquare, Plus, Star } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { shortAge } from '#lib/relativeTime.ts'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { isUnread, markThread, type Thread, threads, useThreadMarks } from '../records/threads.ts'
import { channelOf, channels } from './channels.ts'
import { NewThreadDialog } from './NewThreadDialog.tsx'
import { ThreadPane } from './ThreadPane.tsx'

/**
 * The thread columns that the search text is compared with.
 */
const columns = ['subject', 'last_message', 'recipient_name', 'recipient_email']

/** Conversations among colleagues, with clients and with the other side. */
export default function JurivaMessages() {
  const { scopeId, userId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  // Search, channel and box are plain component state, so they start afresh when this screen is
  // mounted again.
  const [search, setSearch] = useState('')
  // An empty string stands for all channels and adds no condition to the query.
  const [channel, setChannel] = useState('')
  // Here 'all' means everything that is not archived, which is why its option is labelled Inbox.
  const [box, setBox] = useState<'all' | 'starred' | 'archived'>('all')
  // The dialog is opened by local state and not by the route, since the route's detail already
  // names the open conversation.
  const [isAdding, setAdding] = useState(false)
  const text = useSettled(search)
  // Memoized so that the query gets a new wish only when the settled text or the channel changes.
  const wish = useMemo(
    () => ({ search: { text, columns }, ...(channel && { only: { channel } }) }),
    [text, channel],
  )
  const { query, readOn } = threads.usePages(scopeId, wish)
  // Gives the marks of one thread by its id. The list filter, the unread dots and the star and
  // archive buttons all read from it, so they agree with each other.
  const marksOf = useThreadMarks(scopeId, userId)
  const names = useMatterNames()
  // Each entry of names is a tuple with the matter's id first, and its third element is what the
  // row shows. A thread without a matter finds no entry and shows nothing.
  const numberOf = (id: string | null) => names.find(([each]) => each === id)?.[2]
  // Filters only the pages loaded so far. The result can therefore be empty while older pages
  // still hold matches, which is why the empty state says “None among the latest” as long as
  // readOn is there. Without a scope the rows stay undefined, which is not the same as an empty
  // list.
  const rows = scopeId
    ? query.data?.filter(({ id }) => {
        // Archived wins over starred: a thread with both marks appears under Archived and not
        // under Starred.
        const { is_archived, is_starred } = marksOf(id)
        return box === 'archived' ? is_archived : !is_archived && (box === 'all' || is_starred)
      })
    : undefined
  // Read by itself: it stays open, with a half-written answer, whatever the list is narrowed to.
  const opened = threads.usePages(detail && scopeId, { only: { id: detail } })
  // The thread's own read comes first, and the list's row fills in until that has arrived. The
  // unfiltered query data is searched, so an archived thread can be open while the list shows the
  // inbox. Without a detail nothing matches, and the pane asks for a choice.
  const shown = [...opened.rows, ...(query.data ?? [])].find(({ id }) => id === detail)
  // Set only while the open conversation is unread, so the effect below has nothing to do for one
  // that is already read.
  const fresh = shown && isUnread(shown, marksOf(shown.id), userId) ? shown : undefined
  // Writing the mark is a side effect and must stay out of rendering. A hidden window marks
  // nothing, so what arrives there stays unread. The mark takes the thread's own last_at and not
  // the current time, so it reaches no further than the latest message this screen knows of.
  useEffect(() => {
    if (fresh && !document.hidden) void markThread(fresh, { read_at: fresh.last_at })
  }, [fresh])
  const add: Command = {
    id: 'message.add',
    label: 'New conversation',
    icon: Plus,
    available: canEdit && Boolean(scopeId),
    // Shows the dialog below, which leads to the new conversation by the route once it is sent.
    run: () => setAdding(true),
  }
  useCommands([add])
  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="px-4 pt-3 empty:hidden">
        <PracticeMark />
      </div>
      <div className="flex min-h-0 flex-1">
        <section
          aria-label="Conversations"
          className={cn(
            'flex w-full min-w-0 flex-col border-r @2xl/view:w-80 @2xl/view:shrink-0',
            shown && '@max-2xl/view:hidden',
          )}
        >
          <div className="flex flex-col gap-2 border-b p-3">
            <div className="flex gap-2">
              <SearchField
                label="Search messages"
                value={search}
                onValueChange={setSearch}
                className="min-w-0 flex-1"
              />
              <CommandButton command={add} size="icon" variant="default" />
            </div>
            <div className="flex gap-2">
              <Select
                aria-label="Channel"
                size="sm"
                value={channel}
                onValueChange={setChannel}
                options={[
                  { value: '', label: 'All channels' },
                  ...Object.entries(channels).map(([value, { label }]) => ({ value, label })),
                ]}
              />
              <Select
                aria-label="Which"
                size="sm"
                value={box}
                onValueChange={setBox}
                options={[
                  { value: 'all', label: 'Inbox' },
                  { value: 'starred', label: 'Starred' },
                  { value: 'archived', label: 'Archived' },
                ]}
              />
            </div>
          </div>
          <div className="min-h-0 flex-1 overflow-y-auto">
            <QueryView
              query={{ ...query, data: rows }}
              failure="The messages could not be loaded."
              empty={
                <EmptyState
                  icon={MessagesSquare}
                  title={readOn ? 'None among the latest' : 'No conversations'}
                />
              }
            >
              {(found) => (
                <ul className="divide-y">
                  {found.map((thread) => (
                    <ThreadRow
                      key={thread.id}
                      thread={thread}
                      matter={numberOf(thread.matter_id)}
                      isOpen={thread.id === detail}
                      isNew={isUnread(thread, marksOf(thread.id), userId)}
                      isStarred={marksOf(thread.id).is_starred}
                      onOpen={() => open(`messages/${thread.id}`)}
                    />
                  ))}
                </ul>
              )}
            </QueryView>
            {readOn && (
              <Button variant="ghost" size="sm" className="w-full" onClick={readOn}>
                Show more
              </Button>
            )}
          </div>
        </section>
        <section
          aria-label="Conversation"
          className={cn('min-w-0 flex-1 flex-col', shown ? 'flex' : 'hidden @2xl/view:flex')}
        >
          {shown ? (
            <ThreadPane
              key={shown.id}
              thread={shown}
              matter={names.find(([id]) => id === shown.matter_id)}
              buttons={
                <>
                  <IconButton
                    icon={Star}
                    label={marksOf(shown.id).is_starred ? 'Remove star' : 'Star'}
                    className={cn(
                      marksOf(shown.id).is_starred && '[&_svg]:fill-warning text-warning',
                    )}
                    onClick={() =>
                      void markThread(shown, { is_starred: !marksOf(shown.id).is_starred })
                    }
                  />
                  <IconButton
                    icon={Archive}
                    label={marksOf(shown.id).is_archived ? 'Back to the inbox' : 'Archive'}
                    onClick={() => {
                      // Turns the current mark around, so the same button archives and brings
                      // back.
                      void markThread(shown, { is_archived: !marksOf(shown.id).is_archived })
                      // Leaves the conversation by dropping its id from the route, so the pane
                      // does not go on showing a thread that has just moved to another box.
                      open('messages')
                    }}
                  />
                </>
              }
              back={
                <IconButton
                  icon={ChevronLeft}
                  label="All conversations"
                  className="@2xl/view:hidden"
                  onClick={() => open('messages')}
                />
              }
            />
          ) : (
            <EmptyState icon={MessagesSquare} title="Choose a conversation" className="m-auto" />
          )}
        </section>
      </div>
      {isAdding && scopeId && (
        <NewThreadDialog
          workspaceId={scopeId}
          onOpened={(id) => open(`messages/${id}`)}
          onClose={() => setAdding(false)}
        />
      )}
    </div>
  )
}

/**
 * The row looks nothing up itself: marks, unread state and the matter's text are worked out by the
 * list and handed in.
 */
interface ThreadRowProps {
  thread: Thread
  /**
   * Undefined when the thread has no matter or its name is not among the known ones.
   */
  matter: string | undefined
  isOpen: boolean
  isNew: boolean
  isStarred: boolean
  onOpen: () => void
}

/**
 * One button spans the whole row, so a click anywhere on it opens the thread. The unread dot and
 * the star are images with labels of their own, because colour and weight alone would tell a
 * screen reader nothing.
 */
function ThreadRow({ thread, matter, isOpen, isNew, isStarred, onOpen }: ThreadRowProps) {
  const { subject, channel, last_message, last_at } = thread
  // The channel's label and tone come from the same table that fills the channel filter's
  // neighbour module, so the badge follows the thread's stored channel.
  const { label, tone } = channelOf(channel)
  return (
    <li>
      <button
        type="button"
        aria-current={isOpen || undefined}
        onClick={onOpen}
        className={cn(
          'flex w-full flex-col gap-1 px-3 py-2.5 text-left hover:bg-accent/50 focus-visible:-outline-offset-2',
          isOpen && 'bg-accent',
        )}
      >
        <span className="flex w-full items-center gap-2">
          {isNew && (
            <span
              aria-label="Unread"
              role="img"
              className="size-2 shrink-0 rounded-full bg-primary"
            />
          )}
          <span className={cn('min-w-0 flex-1 truncate', isNew && 'font-semibold')}>{subject}</span>
          {isStarred && (
            <Star aria-label="Starred" className="size-3.5 fill-warning text-warning" />
          )}
          <span className="text-muted-foreground text-xs">{shortAge(last_at, new Date())}</span>
        </span>
        <span className="line-clamp-1 text-muted-foreground">{last_message}</span>
        <span className="flex items-center gap-2 text-muted-foreground text-xs">
          <Badge tone={tone}>{label}</Badge> {matter}
        </span>
      </button>
    </li>
  )
}
