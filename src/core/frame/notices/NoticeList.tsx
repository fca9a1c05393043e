import { AlarmClock, CircleAlert, Info, type LucideIcon, TriangleAlert, X } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { timeAgo } from '#lib/relativeTime.ts'

/** Something that an app tells a person, wherever in it they are. */
export interface FrameNotice {
  id: string
  title: string
  message?: string | null
  /** "critical", "warning", or anything else for plain news. */
  severity?: string
  /** Whose news it is: a company, a project. */
  source?: string
  /** What happened, for an app that draws it. */
  event?: string
  /** When it happened, as an ISO time. */
  at: string
  isRead: boolean
}

const severities: Record<string, { icon: LucideIcon; ink: string; name: string }> = {
  critical: { icon: CircleAlert, ink: 'text-destructive', name: 'Critical' },
  warning: { icon: TriangleAlert, ink: 'text-warning', name: 'Warning' },
}
const info = { icon: Info, ink: 'text-primary', name: 'Info' }

interface NoticeListProps {
  notices: readonly FrameNotice[]
  onOpen: (id: string) => void
  /** Puts it away for an hour. */
  onSnooze?: (id: string) => void
  onDismiss?: (id: string) => void
}

export function NoticeList({ notices, onOpen, onSnooze, onDismiss }: NoticeListProps) {
  return (
    <ul className="divide-y">
      {notices.map((notice) => (
        <li key={notice.id} className="group/notice relative">
          <NoticeRow notice={notice} onPress={() => onOpen(notice.id)} />
          <span className="absolute right-8 bottom-1 flex bg-popover not-group-hover/notice:out-of-sight">
            {onSnooze && (
              <IconButton
                icon={AlarmClock}
                size="icon-sm"
                label="Snooze 1h"
                onClick={() => onSnooze(notice.id)}
              />
            )}
            {onDismiss && (
              <IconButton
                icon={X}
                size="icon-sm"
                label="Dismiss"
                onClick={() => onDismiss(notice.id)}
              />
            )}
          </span>
        </li>
      ))}
    </ul>
  )
}

function NoticeRow({ notice, onPress }: { notice: FrameNotice; onPress: () => void }) {
  const { title, message, severity, source, at, isRead } = notice
  const { icon: Icon, ink, name } = severities[severity ?? ''] ?? info
  return (
    <button
      type="button"
      onClick={onPress}
      className="relative flex w-full items-start gap-3 px-4 py-2.5 text-left transition-colors hover:bg-muted focus-visible:-outline-offset-2"
    >
      {!isRead && <span aria-hidden className="absolute inset-y-0 left-0 w-0.5 bg-primary" />}
      <Icon aria-label={name} className={cn('mt-0.5 size-4 shrink-0', ink)} />
      <span className="min-w-0 flex-1">
        <span className={cn('block', isRead ? 'text-muted-foreground' : 'font-semibold')}>
          {title}
        </span>
        {message && <span className="line-clamp-2 text-muted-foreground">{message}</span>}
        <span className="block text-muted-foreground text-xs">
          {source && `${source} · `}
          {timeAgo(at, new Date())}
        </span>
      </span>
      {!isRead && (
        <span role="img" aria-label="Unread" className="mt-1.5 size-2 rounded-full bg-primary" />
      )}
    </button>
  )
}
