import { ChartColumn, Plus, Trash2 } from 'lucide-react'
import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { describeCustomReport } from '#lib/reports/customReport.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { type CustomReport, customReports, savedReportOf } from './customReports.ts'
import { ReportScheduleControl } from './ReportScheduleControl.tsx'

export function SavedReports({ rows }: { rows: readonly CustomReport[] }) {
  const { open } = useFrame()
  const canEdit = useMay('reports.edit')
  const confirm = useConfirm()
  const add: Command = {
    id: 'report.add',
    label: 'New report',
    icon: Plus,
    shortcut: 'n',
    run: () => open('reports/custom/new'),
  }
  useCommands([add])
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={ChartColumn}
        title="No saved reports yet"
        description="Choose what to look at and how to group it. Saved, it can come by mail every Monday."
        actionLabel={add.label}
        onAction={add.run}
      />
    )
  }
  const remove = async ({ id, name }: CustomReport) => {
    const agreed = await confirm({
      title: `Delete “${name}”?`,
      description: 'It is not sent any more either.',
      confirmLabel: 'Delete',
    })
    if (agreed) await customReports.remove(id)
  }
  return (
    <>
      <Toolbar>
        <p className="min-w-0 flex-1 text-muted-foreground">
          Reports go by mail at six in the morning: every day, on Mondays or on the first of the
          month.
        </p>
        <CommandButton command={add} size="sm" variant="default" />
      </Toolbar>
      <ul className="divide-y rounded-lg border bg-card">
        {rows.map((row) => (
          <li key={row.id} className="flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-2.5">
            <div className="min-w-48 flex-1">
              <Link
                to={`/fiscora/reports/custom/${row.id}`}
                className="rounded-sm font-medium hover:text-primary hover:underline"
              >
                {row.name}
              </Link>
              <p className="text-muted-foreground text-xs">
                {describeCustomReport(savedReportOf(row))}
              </p>
              <DeliveryState row={row} />
            </div>
            {canEdit && (
              <div className="flex items-center gap-1">
                <ReportScheduleControl
                  key={`${row.frequency} ${row.email}`}
                  report={savedReportOf(row)}
                  onSchedule={async (id, { frequency, email }) => {
                    await customReports.update({ id, frequency, email })
                  }}
                />
                <IconButton
                  icon={Trash2}
                  label={`Delete ${row.name}`}
                  onClick={() => remove(row)}
                />
              </div>
            )}
          </li>
        ))}
      </ul>
    </>
  )
}

function DeliveryState({ row }: { row: CustomReport }) {
  const { moment } = useFinanceFormats()
  if (row.last_error) return <p className="text-destructive text-xs">{row.last_error}</p>
  const { next_run_at, last_sent_at } = row
  if (!next_run_at) return null
  return (
    <p className="text-muted-foreground text-xs">
      {`Next letter ${moment(next_run_at)}`}
      {last_sent_at && `, last one ${moment(last_sent_at)}`}
    </p>
  )
}
