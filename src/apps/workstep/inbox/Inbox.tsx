/*
 * Shows the reader's notices as a list, each of which can be opened or dismissed, with buttons
 * above that act on all of them. Data and actions come from useInbox; nothing is kept in state
 * here. QueryView decides between the failure text, the empty state and the list, so the render
 * function deals with loaded notices alone.
 */
import {
  AtSign,
  CalendarClock,
  CheckCheck,
  CircleAlert,
  Eye,
  Inbox as InboxIcon,
  type LucideIcon,
  MessageSquare,
  Trash2,
  UserRound,
  X,
} from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useInbox } from './useInbox.ts'

/**
 * Keyed by the event of a notice. The undefined in the type makes a lookup admit that a kind may
 * be missing, so the compiler asks for a fallback where an icon is chosen.
 */
const icons: Record<string, LucideIcon | undefined> = {
  assigned: UserRound,
  mention: AtSign,
  comment: MessageSquare,
  watched: Eye,
  due: CalendarClock,
  failed: CircleAlert,
}

export default function Inbox() {
  // The unread count is taken from the loaded notices and is 0 until they are there. It does no
  // more than disable "Mark all read"; "Dismiss all" stays usable when everything has been read.
  const { notices, unread, onOpen, onMarkAllRead, onDismiss, onDismissAll } = useInbox()
  return (
    <div className="flex max-w-3xl flex-col gap-2">
      <QueryView
        query={notices}
        failure="Your notices could not be loaded."
        empty={
          <EmptyState
            icon={InboxIcon}
            title="Nothing waits for you"
            description="You hear here of tasks that are given to you, of answers, and each morning of what is due."
          />
        }
      >
        {(list) => (
          <>
            <div className="flex justify-end gap-1">
              <Button size="sm" variant="ghost" disabled={unread === 0} onClick={onMarkAllRead}>
                <CheckCheck aria-hidden /> Mark all read
              </Button>
              <Button size="sm" variant="ghost" onClick={onDismissAll}>
                <Trash2 aria-hidden /> Dismiss all
              </Button>
            </div>
            <ul className="overflow-hidden rounded-lg border bg-card">
              {list.map(({ id, event = '', title, message, at, isRead }) => {
                // A notice without an event gets '' from the destructuring, and an event that is
                // not in the table finds undefined; both end at the general inbox icon. With 'due'
                // the lookup gives CalendarClock.
                const Icon = icons[event] ?? InboxIcon
                // Opening and dismissing are two buttons side by side, since HTML allows no button
                // within a button, and so a click on the cross does not open the notice as well.
                // The dot of a read notice is made invisible rather than left out: it keeps its
                // width, and the times stay in one column. Its hidden word "Unread" is left out,
                // so that screen readers don't hear it on read ones. The time is reckoned at each
                // render and stands still between them.
                return (
                  <li
                    key={id}
                    className="group/notice flex items-center border-b pr-2 last:border-b-0 hover:bg-accent/50"
                  >
                    <button
                      type="button"
                      onClick={() => onOpen(id)}
                      className="flex min-w-0 flex-1 items-center gap-3 px-4 py-2.5 text-left"
                    >
                      <Icon
                        aria-hidden
                        className={cn(
                          'size-4 shrink-0 text-muted-foreground',
                          event === 'failed' && 'text-destructive',
                        )}
                      />
                      <span className="min-w-0 flex-1">
                        <span className={cn('block truncate', !isRead && 'font-semibold')}>
                          {title}
                        </span>
                        <span className="block truncate text-muted-foreground text-xs">
                          {message}
                        </span>
                      </span>
                      <time dateTime={at} className="shrink-0 text-muted-foreground text-xs">
                        {timeAgo(at, new Date())}
                      </time>
                      <span
                        className={cn(
                          'size-2 shrink-0 rounded-full bg-primary',
                          isRead && 'invisible',
                        )}
                      >
                        {!isRead && <span className="sr-only">Unread</span>}
                      </span>
                    </button>
                    <IconButton
                      icon={X}
                      size="icon-sm"
                      label={`Dismiss ${title}`}
                      onClick={() => onDismiss?.(id)}
                    />
                  </li>
                )
              })}
            </ul>
          </>
        )}
      </QueryView>
    </div>
  )
}
