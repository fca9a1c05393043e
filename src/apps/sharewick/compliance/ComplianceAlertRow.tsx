import {
  Bell,
  CalendarClock,
  CircleDollarSign,
  Hourglass,
  type LucideIcon,
  Scale,
} from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import type { ComplianceAlert } from '#lib/grants/complianceAlerts.ts'
import type { EquityNotification } from '../records/notifications.ts'

const icons: Record<string, LucideIcon> = {
  valuation_expiry: Scale,
  vesting_cliff: CalendarClock,
  option_expiry: Hourglass,
  round_deadline: CircleDollarSign,
}

const severities: Record<string, { label: string; tone: Tone; ink: string }> = {
  critical: { label: 'Critical', tone: 'destructive', ink: 'text-destructive' },
  warning: { label: 'Warning', tone: 'warning', ink: 'text-warning' },
}
const info = { label: 'Info', tone: 'neutral', ink: 'text-muted-foreground' } as const

/** A notice that was stored carries its marks with it. */
export type StoredAlert = EquityNotification & { source: 'db' }

interface ComplianceAlertRowProps {
  alert: ComplianceAlert | StoredAlert
  /** The one step that settles it. */
  action?: { label: string; run: () => unknown }
  onMarkRead?: (id: string) => unknown
  onDismiss?: (id: string) => unknown
}

export function ComplianceAlertRow({
  alert,
  action,
  onMarkRead,
  onDismiss,
}: ComplianceAlertRowProps) {
  const Icon = icons[alert.type] ?? Bell
  const severity = severities[alert.severity] ?? info
  const stored = 'source' in alert ? alert : undefined
  return (
    <li className={cn('flex items-start gap-3 px-4 py-2.5', stored?.is_read && 'opacity-60')}>
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', severity.ink)} />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="min-w-0 truncate font-medium">{alert.title}</span>
          {severity !== info && <Badge tone={severity.tone}>{severity.label}</Badge>}
        </p>
        <p className="text-muted-foreground">{alert.message}</p>
      </div>
      {action && (
        <Button size="sm" variant="outline" onClick={action.run}>
          {action.label}
        </Button>
      )}
      {stored && !stored.is_read && onMarkRead && (
        <Button size="sm" variant="ghost" onClick={() => onMarkRead(stored.id)}>
          Mark read
        </Button>
      )}
      {stored && onDismiss && (
        <Button size="sm" variant="ghost" onClick={() => onDismiss(stored.id)}>
          Dismiss
        </Button>
      )}
    </li>
  )
}
