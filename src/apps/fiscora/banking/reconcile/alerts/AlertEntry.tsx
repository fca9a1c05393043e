import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { computeAlertSla, formatDuration, type SlaSpan } from '#lib/banking/alerts/archiveAlerts.ts'
import { useFinanceFormats } from '../../../frame/formats.ts'
import { AlertActivityTimeline } from './AlertActivityTimeline.tsx'
import { alertStatusLabels } from './alertStatusLabels.ts'
import type { StoredAlert } from './archiveAlerts.ts'

const slaTones: Record<SlaSpan['status'], Tone> = {
  met: 'success',
  breached: 'destructive',
  pending: 'neutral',
  'n/a': 'outline',
}
const SlaChip = ({ label, span }: { label: string; span: SlaSpan }) => (
  <span title={`${label}: ${span.status}`}>
    <Badge tone={slaTones[span.status]}>
      {label} {formatDuration(span.durationMs)}
    </Badge>
  </span>
)

interface AlertEntryProps {
  alert: StoredAlert
  isSelected: boolean
  onToggle: () => void
}

export function AlertEntry({ alert, isSelected, onToggle }: AlertEntryProps) {
  const formats = useFinanceFormats()
  const [showsActivity, setShowsActivity] = useState(false)
  const isOpen = alert.status === 'open'
  const { acknowledge, resolve } = computeAlertSla(alert)
  const { label, tone } = alertStatusLabels[alert.status] ?? {
    label: alert.status,
    tone: 'outline',
  }
  return (
    <li className="flex gap-3 px-3 py-2.5">
      <Checkbox
        aria-label={
          isOpen
            ? `Select alert ${alert.id}`
            : `Alert ${alert.id} is ${alert.status} and cannot be acknowledged`
        }
        disabled={!isOpen}
        checked={isOpen && isSelected}
        onCheckedChange={onToggle}
      />
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <div className="flex flex-wrap items-center gap-1.5 text-muted-foreground text-xs">
          <Badge tone={tone}>{label}</Badge>
          {alert.severity === 'critical' && <Badge tone="destructive">critical</Badge>}
          <time dateTime={alert.created_at}>{formats.moment(alert.created_at)}</time>
          {alert.escalated_at && <Badge tone="warning">escalated</Badge>}
          <SlaChip label="Ack" span={acknowledge} />
          <SlaChip label="Resolve" span={resolve} />
        </div>
        <p>{alert.message}</p>
        {alert.resolved_at && alert.resolution_note ? (
          <p className="text-muted-foreground text-xs">
            Resolved {formats.moment(alert.resolved_at)}: {alert.resolution_note}
          </p>
        ) : (
          alert.acknowledged_at && (
            <p className="text-muted-foreground text-xs">
              Acknowledged {formats.moment(alert.acknowledged_at)}
            </p>
          )
        )}
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={showsActivity}
          className="-ml-2 self-start text-muted-foreground"
          onClick={() => setShowsActivity(!showsActivity)}
        >
          {showsActivity ? 'Hide activity' : 'View activity'}
        </Button>
        {showsActivity && <AlertActivityTimeline alert={alert} companyId={alert.company_id} />}
      </div>
    </li>
  )
}
