import { CircleAlert, Info, type LucideIcon, TriangleAlert } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import type { EquityNotification } from '../../records/notifications.ts'

const severities: Record<string, { icon: LucideIcon; ink: string; name: string }> = {
  critical: { icon: CircleAlert, ink: 'text-destructive', name: 'Critical' },
  warning: { icon: TriangleAlert, ink: 'text-warning', name: 'Warning' },
}
const info = { icon: Info, ink: 'text-primary', name: 'Info' }

interface NoticeRowProps {
  notice: EquityNotification
  companyName: string
  onPress: () => void
}

export function NoticeRow({ notice, companyName, onPress }: NoticeRowProps) {
  const { icon: Icon, ink, name } = severities[notice.severity] ?? info
  const isUnread = !notice.is_read
  return (
    <button
      type="button"
      onClick={onPress}
      className="relative flex w-full items-start gap-3 px-4 py-2.5 text-left transition-colors hover:bg-muted focus-visible:-outline-offset-2"
    >
      {isUnread && <span aria-hidden className="absolute inset-y-0 left-0 w-0.5 bg-primary" />}
      <Icon aria-label={name} className={cn('mt-0.5 size-4 shrink-0', ink)} />
      <span className="min-w-0 flex-1">
        <span className={cn('block', isUnread ? 'font-semibold' : 'text-muted-foreground')}>
          {notice.title}
        </span>
        {notice.message && (
          <span className="line-clamp-2 text-muted-foreground">{notice.message}</span>
        )}
        <span className="block text-muted-foreground text-xs">
          {companyName} · {timeAgo(notice.triggered_at, new Date())}
        </span>
      </span>
      {isUnread && (
        <span role="img" aria-label="Unread" className="mt-1.5 size-2 rounded-full bg-primary" />
      )}
    </button>
  )
}
