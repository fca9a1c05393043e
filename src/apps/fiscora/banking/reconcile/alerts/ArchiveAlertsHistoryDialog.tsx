import { useQuery } from '@tanstack/react-query'
import { Copy, Download, Eye, FileCheck2, ListChecks, ShieldCheck } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, runCommand } from '#core/ui/commands.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import {
  buildFilterSummaryText,
  filterArchiveAlerts,
  noAlertFilters,
  summarizeArchiveAlerts,
} from '#lib/banking/alerts/alertFilters.ts'
import { buildVerificationLogCsv, verifyAlertsCsv } from '#lib/banking/alerts/alertsCsv.ts'
import { computeAlertSla, formatDuration, type SlaSpan } from '#lib/banking/alerts/archiveAlerts.ts'
import {
  describeBulkAcknowledge,
  planBulkAcknowledge,
} from '#lib/banking/alerts/bulkAcknowledge.ts'
import { utcToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../../frame/formats.ts'
import { useActiveCompany } from '../../../frame/useCompanies.ts'
import { financeToast } from '../../../kit/financeToast.ts'
import { AlertActivityTimeline } from './AlertActivityTimeline.tsx'
import { AlertFilterBar } from './AlertFilterBar.tsx'
import { alertStatusLabels } from './alertStatusLabels.ts'
import { acknowledgeAlerts, archiveAlertHistory, type StoredAlert } from './archiveAlerts.ts'
import { ResolveAlertDialog } from './ResolveAlertDialog.tsx'
import { useVerificationLog } from './useVerificationLog.ts'

const tag = '[ArchiveAlertsHistoryDialog]'
/** Tells a failure once, with its reason in the console. */
const failed = (what: string, text: string) => (error: unknown) => {
  console.error(`${tag} ${what}`, error)
  financeToast.error(error, text)
}

/** Every alert that a company had: filtered, acknowledged together, exported with a seal, and verified again. */
export function ArchiveAlertsHistoryDialog({ onClose }: { onClose: () => void }) {
  const companyId = useCompanyContext().companyId!
  const companyName = useActiveCompany()?.name ?? ''
  const canEdit = useMay('banking.edit')
  const query = useQuery(archiveAlertHistory(companyId))
  const [filters, setFilters] = useState(noAlertFilters)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())
  const [resolving, setResolving] = useState<StoredAlert>()
  const log = useVerificationLog(companyId)
  const picker = useRef<HTMLInputElement>(null)
  const all = query.data ?? []
  const shown = useMemo(() => filterArchiveAlerts(query.data ?? [], filters), [query.data, filters])
  const counts = summarizeArchiveAlerts(shown)

  const toggle = (id: string) => {
    const next = new Set(selected)
    if (!next.delete(id)) next.add(id)
    setSelected(next)
  }

  const acknowledge: Command = {
    id: 'alerts.acknowledge',
    label: selected.size > 0 ? `Acknowledge ${selected.size}` : 'Acknowledge',
    icon: Eye,
    run: async () => {
      const plan = planBulkAcknowledge([...selected], shown)
      if (plan.toAcknowledge.length === 0) {
        financeToast.info(
          plan.selectedCount === 0
            ? 'Select one or more open alerts to acknowledge.'
            : `Nothing to acknowledge — ${describeBulkAcknowledge(plan)}.`,
        )
        return
      }
      await acknowledgeAlerts(companyId, plan).then(
        (count) => {
          setSelected(new Set())
          const overtaken = plan.toAcknowledge.length - count
          if (overtaken === 0) financeToast.success(describeBulkAcknowledge(plan))
          else {
            financeToast.warn(`${count} acknowledged · ${overtaken} changed by others meanwhile`)
          }
        },
        failed('Bulk acknowledge failed', 'Failed to acknowledge selected alerts.'),
      )
    },
  }
  const exportAlerts: Command = {
    id: 'alerts.export',
    label: 'Export CSV',
    icon: Download,
    run: async () => {
      if (shown.length === 0) {
        financeToast.info('No alerts match the current filters to export.')
        return
      }
      await callFunction('ledgra-seal-alerts-csv', {
        companyId,
        alertIds: shown.map(({ id }) => id),
        filters,
        totalRows: all.length,
      }).then(
        ({ text, count }) => {
          // Some spreadsheets read the names right only behind a byte-order mark.
          saveTextFile(`archive-alerts-${utcToday()}.csv`, `\uFEFF${text}`)
          financeToast.success(`Exported ${plural(count, 'alert')} to CSV.`)
        },
        failed('CSV export failed', 'Failed to export alerts CSV.'),
      )
    },
  }
  const copySummary: Command = {
    id: 'alerts.copy',
    label: 'Copy summary',
    icon: Copy,
    run: async () => {
      if (!navigator.clipboard) {
        financeToast.error('Clipboard is not available in this browser.')
        return
      }
      const text = buildFilterSummaryText({
        companyName,
        filters,
        totalRows: all.length,
        filteredRows: shown.length,
        generatedAt: new Date(),
      })
      await navigator.clipboard
        .writeText(text)
        .then(
          () => financeToast.success('Filter summary copied to clipboard.'),
          failed('copy summary failed', 'Failed to copy filter summary.'),
        )
    },
  }
  const verify = async (file: File) => {
    try {
      const result = await verifyAlertsCsv(await file.text(), async (digest) => {
        const known = dataOf(
          await supabase
            .from('ledgra_sealed_exports')
            .select('id')
            .eq('company_id', companyId)
            .eq('sha256', digest)
            .limit(1),
        )
        return Boolean(known?.length)
      })
      log.add({ ...result, fileName: file.name, fileSize: file.size })
      if (result.outcome === 'verified') financeToast.success(result.message, { duration: 6000 })
      else if (result.outcome === 'tampered') {
        financeToast.error(result.message, { duration: 10_000 })
      } else financeToast.warn(result.message, { duration: 8000 })
    } catch (error) {
      failed('verify CSV failed', 'Failed to read or verify the selected CSV file.')(error)
    }
  }
  const verifyFile: Command = {
    id: 'alerts.verify',
    label: 'Verify a CSV',
    icon: FileCheck2,
    run: () => picker.current?.click(),
  }
  const exportLog: Command = {
    id: 'alerts.log',
    label: `Verification log (${log.entries.length})`,
    icon: ListChecks,
    run: () => {
      if (log.entries.length === 0) {
        financeToast.info('No verification attempts to export yet.')
        return
      }
      try {
        saveTextFile('csv-verification-log.csv', buildVerificationLogCsv(log.entries))
        financeToast.success(`Exported ${log.entries.length} verification attempts.`)
      } catch (error) {
        failed('export verification log failed', 'Failed to export verification log.')(error)
      }
    },
  }

  return (
    <Dialog open onOpenChange={onClose} title="Alert history" size="xl" isLive>
      <DialogBody>
        <AlertFilterBar companyId={companyId} filters={filters} onChange={setFilters} />
        <p className="text-muted-foreground text-xs">
          {plural(counts.total, 'alert')} · {counts.open} open · {counts.critical} critical ·{' '}
          {counts.autoHealed} repaired by itself · {counts.resolved} resolved · {counts.slaBreached}{' '}
          past a time limit
        </p>
        <QueryView
          query={query}
          failure="The alerts could not be loaded."
          isEmpty={() => shown.length === 0}
          empty={
            <EmptyState
              icon={ShieldCheck}
              title={all.length === 0 ? 'No alerts so far' : 'No alerts like these'}
              description="Whatever changes a sealed month or its archive is told here."
            />
          }
        >
          {() => (
            <ul className="divide-y rounded-md border">
              {shown.map((alert) => (
                <AlertEntry
                  key={alert.id}
                  alert={alert}
                  isSelected={selected.has(alert.id)}
                  // The list of the last days leaves out what has waited longer.
                  onResolve={canEdit ? () => setResolving(alert) : undefined}
                  onToggle={() => toggle(alert.id)}
                />
              ))}
            </ul>
          )}
        </QueryView>
        <input
          ref={picker}
          type="file"
          accept=".csv,text/csv"
          hidden
          onChange={({ target }) => {
            const file = target.files?.[0]
            // The same file can be picked again.
            target.value = ''
            // Run as the command, so that its button is busy meanwhile.
            if (file) void runCommand({ ...verifyFile, run: () => verify(file) })
          }}
        />
        {resolving && (
          <ResolveAlertDialog alert={resolving} onClose={() => setResolving(undefined)} />
        )}
      </DialogBody>
      <DialogFooter className="flex-wrap">
        <div className="-ml-2 mr-auto flex flex-wrap">
          {[verifyFile, exportLog, copySummary].map((command) => (
            <CommandButton key={command.id} command={command} size="sm" variant="ghost" />
          ))}
        </div>
        <CommandButton command={exportAlerts} size="sm" />
        {canEdit && <CommandButton command={acknowledge} size="sm" variant="default" />}
      </DialogFooter>
    </Dialog>
  )
}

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
  onResolve?: () => void
}

function AlertEntry({ alert, isSelected, onToggle, onResolve }: AlertEntryProps) {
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
        <div className="-ml-2 flex text-muted-foreground">
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={showsActivity}
            onClick={() => setShowsActivity(!showsActivity)}
          >
            {showsActivity ? 'Hide activity' : 'View activity'}
          </Button>
          {onResolve && alert.status !== 'resolved' && (
            <Button variant="ghost" size="sm" onClick={onResolve}>
              Resolve
            </Button>
          )}
        </div>
        {showsActivity && <AlertActivityTimeline alert={alert} companyId={alert.company_id} />}
      </div>
    </li>
  )
}
