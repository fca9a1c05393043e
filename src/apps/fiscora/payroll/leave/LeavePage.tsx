import { CalendarOff, Plus, SearchX, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { usePayrollEmployees } from '../people/employees.ts'
import { LeaveDialog } from './LeaveDialog.tsx'
import { leaveRecords, leaveTypes, useLeave } from './leave.ts'

type Leave = Row<'ledgra_leave_records'>

export default function LeavePage() {
  const { companyId } = useCompanyContext()
  const { records, query } = useLeave()
  const types = leaveTypes.useList(companyId).rows
  const { employees } = usePayrollEmployees()
  const { day } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('payroll.edit')
  const [search, setSearch] = useState('')
  const [opened, setOpened] = useState<Leave | 'new'>()
  const add: Command = {
    id: 'leave.add',
    label: 'Record leave',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setOpened('new'),
  }
  useCommands([add])

  const names = useMemo(() => new Map(employees.map(({ id, name }) => [id, name])), [employees])
  const typeNames = useMemo(() => new Map(types.map(({ id, name }) => [id, name])), [types])
  const columns = useMemo<Column<Leave>[]>(
    () => [
      {
        id: 'employee',
        header: 'Employee',
        sort: ({ employee_id }) => names.get(employee_id),
        cell: ({ employee_id }) => names.get(employee_id) ?? 'Former employee',
      },
      {
        id: 'type',
        header: 'Type',
        sort: ({ leave_type_id }) => typeNames.get(leave_type_id ?? ''),
        cell: ({ leave_type_id }) => typeNames.get(leave_type_id ?? '') ?? 'Other',
      },
      {
        id: 'start',
        header: 'First day',
        width: 105,
        sort: ({ start_date }) => start_date,
        cell: ({ start_date }) => day(start_date),
      },
      {
        id: 'end',
        header: 'Last day',
        width: 105,
        sort: ({ end_date }) => end_date,
        cell: ({ end_date }) => day(end_date),
      },
      {
        id: 'days',
        header: 'Days',
        width: 65,
        align: 'right',
        sort: ({ days }) => days,
        cell: ({ days }) => days,
      },
      {
        id: 'pay',
        header: 'Pay',
        width: 100,
        sort: ({ unpaid }) => (unpaid ? 1 : 0),
        cell: ({ unpaid }) =>
          unpaid ? (
            <StatusBadge tone="warning">Without pay</StatusBadge>
          ) : (
            <StatusBadge>Paid</StatusBadge>
          ),
      },
      { id: 'notes', header: 'Note', cell: ({ notes }) => notes },
    ],
    [names, typeNames, day],
  )
  const rows = useMemo(
    () =>
      query.data &&
      records.filter(({ employee_id, leave_type_id, notes }) =>
        matchesSearch(search, [names.get(employee_id), typeNames.get(leave_type_id ?? ''), notes]),
      ),
    [query.data, records, search, names, typeNames],
  )
  const commandsOf = ({ id }: Leave): Command[] => [
    {
      id: `leave.remove.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const agreed = await confirm({ title: 'Delete this leave?', confirmLabel: 'Delete' })
        if (agreed) await leaveRecords.remove(id)
      },
    },
  ]

  return (
    <>
      <Toolbar>
        <SearchField label="Search leave" value={search} onValueChange={setSearch} />
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Leave"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={canEdit ? setOpened : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          search ? (
            <EmptyState icon={SearchX} title="No leave found" />
          ) : (
            <EmptyState
              icon={CalendarOff}
              title="No leave recorded yet"
              description="Leave without pay is taken off the pay run of its month."
              command={add}
            />
          )
        }
      />
      {opened && (
        <LeaveDialog
          leave={opened === 'new' ? undefined : opened}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  )
}
