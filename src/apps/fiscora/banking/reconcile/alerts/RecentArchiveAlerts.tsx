import { useQuery } from '@tanstack/react-query'
import { BadgeCheck, Eye, History, ShieldAlert, Wrench } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { hasMismatch, hasMissing } from '#lib/banking/reconcile/archiveCheck.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { plural } from '#lib/text.ts'
import { useCompanyContext } from '../../../frame/FinanceAppState.tsx'
import { financeToast } from '../../../kit/financeToast.ts'
import { tellFailure } from '../../tellFailure.ts'
import { changedReports, type ReconciliationReport } from '../reconciliationReports.ts'
import { ArchiveAlertsHistoryDialog } from './ArchiveAlertsHistoryDialog.tsx'
import { alertStatusLabels } from './alertStatusLabels.ts'
import {
  forceReHeal,
  handleAlert,
  lastArchiveCheck,
  recentArchiveAlerts,
  type StoredAlert,
  unsettledReports,
} from './archiveAlerts.ts'
import { ResolveAlertDialog } from './ResolveAlertDialog.tsx'

const liveTables = ['ledgra_archive_alerts'] as const

interface RecentArchiveAlertsProps {
  reports: readonly ReconciliationReport[]
  canEdit: boolean
  actions: ReactNode
}

/** Whether the sealed months are still what was signed, and what to see to where one isn't. */
export function RecentArchiveAlerts({ reports, canEdit, actions }: RecentArchiveAlertsProps) {
  const { companyId } = useCompanyContext()
  useLiveRows(liveTables, 'company_id', companyId)
  const { data: alerts, error: unread } = useQuery(recentArchiveAlerts(companyId))
  const { data: unsettled, error: uncounted } = useQuery(unsettledReports(companyId))
  const { data: changed, error: unchecked } = useQuery(changedReports(companyId))
  const { data: checkedAt } = useQuery(lastArchiveCheck(companyId))
  const [resolving, setResolving] = useState<StoredAlert>()
  const [showsHistory, setShowsHistory] = useState(false)
  const sealed = reports.filter(({ status }) => status === 'signed_off').length
  const waiting = unsettled?.length ?? 0
  const error = unread ?? uncounted ?? unchecked
  if (sealed === 0 && !alerts?.length && waiting === 0) return null

  // Nothing is called sound before it is known.
  const isKnown = alerts !== undefined && unsettled !== undefined && changed !== undefined
  const isWell = !error && waiting === 0 && !changed?.length
  const Icon = isWell ? BadgeCheck : ShieldAlert
  const older = waiting - (alerts ?? []).filter(({ status }) => status !== 'auto_healed').length
  return (
    <section aria-label="Alerts" className="shrink-0 overflow-hidden rounded-lg border bg-card">
      <div className="flex items-center gap-2 px-4 py-2">
        <Icon
          aria-hidden
          className={cn(
            'size-4 shrink-0',
            isWell ? (isKnown ? 'text-success' : 'text-muted-foreground') : 'text-destructive',
          )}
        />
        <p className="min-w-0 flex-1 truncate">
          <span className="font-medium">
            {error
              ? 'The alerts could not be loaded'
              : isWell
                ? `${plural(sealed, 'sealed month')}${isKnown ? ', as signed' : ''}`
                : waiting > 0
                  ? `${plural(waiting, 'alert')} to see to`
                  : `${changed?.length} of ${plural(sealed, 'sealed month')} changed since signed`}
          </span>
          {isKnown && older > 0 && <span className="text-muted-foreground"> · {older} older</span>}
          {checkedAt && (
            <span className="text-muted-foreground">
              {' '}
              · checked {timeAgo(checkedAt, new Date())}
              <span className="max-lg:hidden">, and every night</span>
            </span>
          )}
        </p>
        <Button variant="ghost" size="sm" onClick={() => setShowsHistory(true)}>
          <History aria-hidden /> Alert history
        </Button>
        {actions}
      </div>
      {alerts && alerts.length > 0 && (
        <ul className="max-h-44 divide-y overflow-y-auto border-t">
          {alerts.map((alert) => (
            <AlertRow
              key={alert.id}
              alert={alert}
              canEdit={canEdit}
              onResolve={() => setResolving(alert)}
            />
          ))}
        </ul>
      )}
      {resolving && (
        <ResolveAlertDialog alert={resolving} onClose={() => setResolving(undefined)} />
      )}
      {showsHistory && <ArchiveAlertsHistoryDialog onClose={() => setShowsHistory(false)} />}
    </section>
  )
}

interface AlertRowProps {
  alert: StoredAlert
  canEdit: boolean
  onResolve: () => void
}

function AlertRow({ alert, canEdit, onResolve }: AlertRowProps) {
  const { user } = useAuth()
  const { label, tone } = alertStatusLabels[alert.status] ?? {
    label: alert.status,
    tone: 'outline',
  }
  const acknowledge: Command = {
    id: `alert.acknowledge.${alert.id}`,
    label: 'Acknowledge',
    icon: Eye,
    run: () =>
      handleAlert(alert, 'acknowledge', user?.id).then(
        () => financeToast.success('Alert acknowledged'),
        tellFailure,
      ),
  }
  const heal: Command = {
    id: `alert.heal.${alert.id}`,
    label: 'Re-archive',
    icon: Wrench,
    run: async () => {
      try {
        const check = await forceReHeal(alert)
        if (check?.healed) financeToast.success('Archived again from the sealed lines')
        else if (check?.healError ?? check?.healSkipped) {
          financeToast.error(check?.healError ?? check?.healSkipped)
        } else if (check && !hasMismatch(check) && !hasMissing(check)) {
          financeToast.success('The archive is as it was signed')
        } else financeToast.warn('The files are fine; the lines or figures are not what was signed')
      } catch (error) {
        tellFailure(error)
      }
    },
  }
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2">
      <span className="min-w-64 flex-1">
        <span className="block">{alert.message}</span>
        <span className="flex flex-wrap items-center gap-1.5 text-muted-foreground text-xs">
          <Badge tone={tone}>{label}</Badge>
          {alert.severity === 'critical' && <Badge tone="destructive">critical</Badge>}
          {timeAgo(alert.created_at, new Date())}
          {alert.escalated_at && ` · ${plural(alert.escalated_to?.length ?? 0, 'admin')} told`}
          {(alert.auto_heal_error ?? alert.auto_heal_skipped_reason) &&
            ` · ${alert.auto_heal_error ?? alert.auto_heal_skipped_reason}`}
        </span>
      </span>
      {canEdit && (
        <span className="flex gap-1">
          {alert.status !== 'auto_healed' && (
            <CommandButton command={heal} size="sm" variant="ghost" />
          )}
          {alert.status !== 'acknowledged' && (
            <CommandButton command={acknowledge} size="sm" variant="ghost" />
          )}
          <Button size="sm" variant="outline" onClick={onResolve}>
            Resolve
          </Button>
        </span>
      )}
    </li>
  )
}
