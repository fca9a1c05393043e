/*
 * Offers the figures as tables or as written reports. Every menu item goes through `save`, which
 * marks the button busy, runs the writer, tells of a failure and logs a success. What a writer
 * needs is gathered only on the click, and the writers themselves are imported then too. Some get
 * the deals of the period, some all deals, and the win and loss report gets both.
 */
import { Download, FileSpreadsheet, FileText } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import type { Deal } from '#lib/deals/deal.ts'
import { computeAnalyticsSummary } from '#lib/deals/figures.ts'
import { useMoney } from '../parts/money.ts'
import { logAction } from '../records/auditLog.ts'
import { useCrm } from '../records/crm.ts'
import { useForecasts } from './figuresOf.ts'

interface ExportMenuProps {
  /** Those that the screen counts: of the chosen period, where it has one. */
  deals: readonly Deal[]
  /** For what is told month by month. */
  all: readonly Deal[]
}

/** Takes the figures into a meeting. */
export function ExportMenu({ deals, all }: ExportMenuProps) {
  const { stages, activities, zone, workspaceId, pipeline } = useCrm()
  const money = useMoney()
  const forecasts = useForecasts()
  const [busy, run] = useBusy()
  // Returns a click handler and starts nothing itself. `name` is what the audit log will hold, so
  // it should say which file was taken.
  const save = (name: string, write: () => Promise<void>) => () =>
    run(async () => {
      try {
        await write()
      } catch (error) {
        console.error('An export failed:', error)
        toast.error('The file could not be written', {
          description: error instanceof Error ? error.message : undefined,
        })
        // Leaves before the log entry, so that only exports that were written are recorded.
        return
      }
      // Not awaited: the button is free again without waiting for the log.
      if (workspaceId) void logAction(workspaceId, 'exported', 'analytics', name)
    })
  // A function, so that the summary is computed on a click and not on every render.
  const tables = () => {
    // Activities are cut down to those of the exported deals. The set spares a walk through all
    // deals for each activity.
    const held = new Set(deals.map(({ id }) => id))
    const own = activities.filter(({ dealId }) => held.has(dealId))
    return { summary: computeAnalyticsSummary(deals), deals, stages, activities: own, money, zone }
  }
  // The time is taken at the click, so a report carries the moment of its export even if the page
  // has been open for hours.
  const formats = () => ({ money, clock: { now: new Date(), zone } })
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button variant="outline" size="sm" busy={busy}>
          <Download aria-hidden />
          Export
        </Button>
      }
    >
      <MenuItem
        icon={FileSpreadsheet}
        onClick={save('CSV', async () => {
          // Loaded on demand, which keeps the export code out of the first load of the screen. As
          // this happens inside `write`, a failed import ends in the same message as a failed
          // export.
          const { exportAnalyticsCsv } = await import('./exportTables.ts')
          exportAnalyticsCsv(tables())
        })}
      >
        Analytics as CSV
      </MenuItem>
      <MenuItem
        icon={FileSpreadsheet}
        onClick={save('XLSX', async () => {
          const { exportAnalyticsXlsx } = await import('./exportTables.ts')
          await exportAnalyticsXlsx(tables())
        })}
      >
        Analytics as XLSX
      </MenuItem>
      <MenuSeparator />
      <MenuItem
        icon={FileText}
        onClick={save(`Pipeline Snapshot of ${pipeline?.name}`, async () => {
          const { exportPipelineSnapshotReport } = await import('./exportReports.ts')
          await exportPipelineSnapshotReport(deals, stages, formats())
        })}
      >
        Pipeline Snapshot
      </MenuItem>
      <MenuItem
        icon={FileText}
        onClick={save('Revenue Forecast', async () => {
          const { exportRevenueForecastReport } = await import('./exportReports.ts')
          // Takes `all`, as the forecast isn't bound to the chosen period.
          await exportRevenueForecastReport(all, forecasts, formats())
        })}
      >
        Revenue Forecast
      </MenuItem>
      <MenuItem
        icon={FileText}
        onClick={save('Win/Loss Analysis', async () => {
          const { exportWinLossReport } = await import('./exportReports.ts')
          await exportWinLossReport(deals, all, formats())
        })}
      >
        Win/Loss Analysis
      </MenuItem>
    </DropdownMenu>
  )
}
