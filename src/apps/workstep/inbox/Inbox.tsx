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
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import {
  markNotices,
  useWorkstepNotifications,
  type WorkstepNotification,
} from './notifications.ts'

const icons: Record<string, LucideIcon | undefined> = {
  assigned: UserRound,
  mention: AtSign,
  comment: MessageSquare,
  watched: Eye,
  due: CalendarClock,
  failed: CircleAlert,
}

export default function Inbox() {
  const { userId, openTask } = useWorkstepApp()
  const { open } = useFrame()
  const query = useWorkstepNotifications(userId)
  const unread = query.data?.some(({ is_read }) => !is_read)
  const show = ({ id, is_read, task_id, project_id, type }: WorkstepNotification) => {
    if (!is_read) void markNotices(userId, { is_read: true }, id)
    if (task_id && project_id) openTask({ id: task_id, projectId: project_id })
    else if (project_id) open(`project/${project_id}${type === 'failed' ? '/automations' : ''}`)
    else open('my-tasks')
  }
  return (
    <div className="flex max-w-3xl flex-col gap-2">
      <QueryView
        query={query}
        failure="Your notices could not be loaded."
        empty={
          <EmptyState
            icon={InboxIcon}
            title="Nothing waits for you"
            description="You hear here of tasks that are given to you, of answers, and each morning of what is due."
          />
        }
      >
        {(notices) => (
          <>
            <div className="flex justify-end gap-1">
              <Button
                size="sm"
                variant="ghost"
                disabled={!unread}
                onClick={() => markNotices(userId, { is_read: true })}
              >
                <CheckCheck aria-hidden /> Mark all read
              </Button>
              <Button
                size="sm"
                variant="ghost"
                onClick={() => markNotices(userId, { is_dismissed: true })}
              >
                <Trash2 aria-hidden /> Dismiss all
              </Button>
            </div>
            <ul className="overflow-hidden rounded-lg border bg-card">
              {notices.map((notice) => {
                const Icon = icons[notice.type] ?? InboxIcon
                return (
                  <li
                    key={notice.id}
                    className="group/notice flex items-center border-b pr-2 last:border-b-0 hover:bg-accent/50"
                  >
                    <button
                      type="button"
                      onClick={() => show(notice)}
                      className="flex min-w-0 flex-1 items-center gap-3 px-4 py-2.5 text-left"
                    >
                      <Icon
                        aria-hidden
                        className={cn(
                          'size-4 shrink-0 text-muted-foreground',
                          notice.type === 'failed' && 'text-destructive',
                        )}
                      />
                      <span className="min-w-0 flex-1">
                        <span className={cn('block truncate', !notice.is_read && 'font-semibold')}>
                          {notice.title}
                        </span>
                        <span className="block truncate text-muted-foreground text-xs">
                          {notice.message}
                        </span>
                      </span>
                      <time
                        dateTime={notice.created_at}
                        className="shrink-0 text-muted-foreground text-xs"
                      >
                        {timeAgo(notice.created_at, new Date())}
                      </time>
                      <span
                        className={cn(
                          'size-2 shrink-0 rounded-full bg-primary',
                          notice.is_read && 'invisible',
                        )}
                      >
                        {!notice.is_read && <span className="sr-only">Unread</span>}
                      </span>
                    </button>
                    <IconButton
                      icon={X}
                      size="icon-sm"
                      label={`Dismiss ${notice.title}`}
                      onClick={() => markNotices(userId, { is_dismissed: true }, notice.id)}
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
