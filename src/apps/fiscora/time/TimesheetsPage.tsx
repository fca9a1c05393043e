import { ClipboardCheck } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { TimesheetDialog } from './TimesheetDialog.tsx'
import { TimesheetStatus } from './TimesheetStatus.tsx'
import { type TimesheetApproval, useTimesheetApprovals } from './timesheets.ts'

const live = ['ledgra_timesheet_approvals'] as const

/** Timesheets that were handed in. Whoever may approve decides about those of others. */
export default function TimesheetsPage() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const { day, moment, figure } = useFinanceFormats()
  const mayApprove = useMay('approve')
  const { query, approvals } = useTimesheetApprovals()
  const [shownStatus, setShownStatus] = useState<'pending' | 'all'>('pending')
  const [openId, setOpenId] = useState<string>()
  useLiveRows(live, 'company_id', companyId)
  const opened = approvals.find(({ id }) => id === openId)
  const isPending = shownStatus === 'pending'
  const shown = isPending ? approvals.filter(({ status }) => status === 'pending') : approvals

  const columns = useMemo<Column<TimesheetApproval>[]>(
    () => [
      {
        id: 'person',
        header: 'Person',
        sort: ({ submitter_name }) => submitter_name,
        cell: ({ submitter_name, user_id }) =>
          user_id === user?.id ? `${submitter_name} (you)` : submitter_name,
      },
      {
        id: 'period',
        header: 'Period',
        sort: ({ period_start }) => period_start,
        cell: ({ period_start, period_end }) => `${day(period_start)} – ${day(period_end)}`,
      },
      {
        id: 'hours',
        header: 'Hours',
        width: 90,
        align: 'right',
        sort: ({ total_hours }) => total_hours,
        cell: ({ total_hours }) => figure(total_hours, 2),
      },
      {
        id: 'submitted',
        header: 'Submitted',
        width: 190,
        sort: ({ submitted_at }) => submitted_at,
        cell: ({ submitted_at }) => moment(submitted_at),
      },
      {
        id: 'status',
        header: 'Status',
        width: 170,
        sort: ({ status }) => status,
        cell: ({ status }) => <TimesheetStatus status={status} />,
      },
      { id: 'notes', header: 'Notes', cell: ({ notes }) => notes },
    ],
    [day, moment, user, figure],
  )
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Timesheets"
          value={shownStatus}
          options={[
            { value: 'pending', label: 'Waiting' },
            { value: 'all', label: 'All' },
          ]}
          onValueChange={setShownStatus}
        />
      </Toolbar>
      <DataTable
        label="Timesheets"
        columns={columns}
        rows={query.data && shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => setOpenId(id)}
        empty={
          <EmptyState
            icon={ClipboardCheck}
            title={isPending ? 'No timesheet waits for approval' : 'No timesheets yet'}
            description="People hand in their hours in “My week”."
          />
        }
      />
      {opened && (
        <TimesheetDialog
          sheet={opened}
          mayDecide={mayApprove && opened.status === 'pending' && opened.user_id !== user?.id}
          onClose={() => setOpenId(undefined)}
        />
      )}
    </>
  )
}
