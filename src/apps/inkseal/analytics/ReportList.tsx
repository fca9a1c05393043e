import { CalendarClock, Download, FileChartColumn, Settings2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { periodLabels } from '#lib/signing/periods.ts'
import { readReportSettings } from '#lib/signing/reports/makeReport.ts'
import { reportRecords, type SavedReport } from '../records/reports.ts'
import { frequencies, SaveReportDialog } from './SaveReportDialog.tsx'
import { saveReport } from './saveReport.ts'

interface ReportListProps {
  workspaceId: string
  /** Only those that come by mail. */
  isScheduled?: boolean
  onBuild: () => void
}

function aboutOf({ settings, kind }: SavedReport): string {
  const { period, start, end, format } = readReportSettings(settings)
  const days = period === 'custom' ? `${start} to ${end}` : periodLabels[period]
  return `${kind === 'audit' ? 'Audit report' : 'Figures'} · ${days} · ${format.toUpperCase()}`
}

/** Reports that are kept, to be made again with the figures of the day. */
export function ReportList({ workspaceId, isScheduled = false, onBuild }: ReportListProps) {
  const { rows, query } = reportRecords.useList(workspaceId)
  const [edited, setEdited] = useState<SavedReport>()
  const shown = isScheduled ? rows.filter(({ frequency }) => frequency) : rows
  const remove = async ({ id, name }: SavedReport) => {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) await reportRecords.remove(id)
  }
  return (
    <>
      <QueryView
        query={query}
        failure="The reports could not be loaded."
        isEmpty={() => shown.length === 0}
        empty={
          <EmptyState
            icon={isScheduled ? CalendarClock : FileChartColumn}
            title={isScheduled ? 'No report comes by mail' : 'No saved reports'}
            description={
              isScheduled
                ? 'Save a report and choose how often it is sent, and to whom.'
                : 'Save what you have put together, and make it again with one press.'
            }
            actionLabel="Build a report"
            onAction={onBuild}
          />
        }
      >
        {() => (
          <ul className="divide-y rounded-lg border bg-card">
            {shown.map((report) => (
              <li key={report.id} className="flex min-h-12 items-center gap-3 px-4 py-2">
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{report.name}</p>
                  <p className="truncate text-muted-foreground text-xs">
                    {aboutOf(report)}
                    {report.next_run_at &&
                      ` · next on ${writeMoment(report.next_run_at)} to ${report.recipients.join(', ')}`}
                  </p>
                </div>
                {report.frequency && (
                  <Badge tone="primary">
                    {frequencies.find(({ value }) => value === report.frequency)?.label}
                  </Badge>
                )}
                <Button
                  size="sm"
                  variant="outline"
                  onClick={() =>
                    saveReport(workspaceId, report, readReportSettings(report.settings))
                  }
                >
                  <Download aria-hidden /> Export
                </Button>
                <IconButton
                  icon={Settings2}
                  size="icon-sm"
                  label={`Settings of ${report.name}`}
                  onClick={() => setEdited(report)}
                />
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label={`Delete ${report.name}`}
                  onClick={() => remove(report)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {edited && <SaveReportDialog report={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}
