import { Plus, Users } from 'lucide-react'
import { useMemo } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RunStatus } from '../../trade/runs/RunStatus.tsx'
import { type PayRun, payRuns } from './payRuns.ts'

export function PayRunList({ onOpen }: { onOpen: (id: string) => void }) {
  const { companyId } = useCompanyContext()
  const { query } = payRuns.useList(companyId)
  const { money, day } = useFinanceFormats()
  const canEdit = useMay('payroll.edit')
  const add: Command = {
    id: 'pay-run.add',
    label: 'New pay run',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => onOpen('new'),
  }
  useCommands([add])
  const columns = useMemo<Column<PayRun>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 95,
        sort: ({ run_number }) => run_number,
        cell: ({ run_number }) => run_number,
      },
      {
        id: 'period',
        header: 'Pay period',
        width: 190,
        sort: ({ pay_period_end }) => pay_period_end,
        cell: (run) => `${day(run.pay_period_start)} – ${day(run.pay_period_end)}`,
      },
      {
        id: 'country',
        header: 'Country',
        width: 115,
        sort: ({ country }) => country,
        cell: ({ country }) => payrollCountries[findPayrollCountry(country) ?? 'US'].name,
      },
      {
        id: 'status',
        header: 'Status',
        width: 105,
        sort: ({ status }) => status,
        cell: ({ status }) => <RunStatus status={status} inTable />,
      },
      {
        id: 'net',
        header: 'Net pay',
        width: 155,
        align: 'right',
        sort: ({ net_total }) => net_total,
        cell: ({ net_total, currency }) => money(net_total, currency),
      },
      {
        id: 'gross',
        header: 'Gross pay',
        width: 155,
        align: 'right',
        sort: ({ gross_total }) => gross_total,
        cell: ({ gross_total, currency }) => money(gross_total, currency),
      },
      {
        id: 'people',
        header: 'People',
        width: 90,
        align: 'right',
        sort: ({ employee_count }) => employee_count,
        cell: ({ employee_count }) => writeFigure(employee_count),
      },
      {
        id: 'date',
        header: 'Pay day',
        width: 105,
        sort: ({ paid_on, payment_date }) => paid_on ?? payment_date,
        cell: ({ paid_on, payment_date }) => day(paid_on ?? payment_date),
      },
    ],
    [money, day],
  )
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Work out everybody’s pay, check it, approve it, and pay it from a bank account.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Pay runs"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => onOpen(id)}
        empty={
          <EmptyState
            icon={Users}
            title="No pay runs yet"
            description="One holds the payslips of everyone in a country for a month."
            command={add}
          />
        }
      />
    </>
  )
}
