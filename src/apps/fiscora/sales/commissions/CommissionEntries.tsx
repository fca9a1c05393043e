import { BadgeDollarSign, RefreshCw } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { sum } from '#lib/number.ts'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { commissionEntries, recomputeCommissions, salespersons } from './commissions.ts'

type Entry = Row<'ledgra_commission_entries'>

/** What salespeople have earned with invoices that are paid. */
export default function CommissionEntries() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { query } = commissionEntries.useList(companyId)
  const { rows: people } = salespersons.useList(companyId)
  const names = useMemo(() => new Map(people.map(({ id, name }) => [id, name])), [people])
  const columns = useMemo<Column<Entry>[]>(
    () => [
      {
        id: 'who',
        header: 'Salesperson',
        sort: ({ salesperson_id }) => names.get(salesperson_id),
        cell: ({ salesperson_id }) => names.get(salesperson_id),
      },
      {
        id: 'month',
        header: 'Month from',
        width: 130,
        sort: ({ period_start }) => period_start,
        cell: ({ period_start }) => day(period_start),
      },
      {
        id: 'status',
        header: 'Status',
        width: 120,
        sort: ({ status }) => status,
        cell: ({ status }) => <StatusBadge>{capitalize(status)}</StatusBadge>,
      },
      {
        id: 'base',
        header: 'Sold',
        width: 140,
        align: 'right',
        sort: ({ base_amount }) => base_amount,
        cell: ({ base_amount }) => money(base_amount),
      },
      {
        id: 'amount',
        header: 'Commission',
        width: 140,
        align: 'right',
        sort: ({ commission_amount }) => commission_amount,
        cell: ({ commission_amount }) => money(commission_amount),
        total: (rows) => money(sum(rows.map(({ commission_amount }) => commission_amount))),
      },
    ],
    [names, money, day],
  )
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">An invoice counts once it is paid in full.</p>
        {canEdit && (
          <CommandButton
            size="sm"
            className="ml-auto"
            command={{
              id: 'commissions.recompute',
              label: 'Recompute',
              icon: RefreshCw,
              run: () => recomputeCommissions(companyId!),
            }}
          />
        )}
      </Toolbar>
      <DataTable
        label="Commissions"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ invoice_id }) => open(`invoices/${invoice_id}`)}
        empty={
          <EmptyState
            icon={BadgeDollarSign}
            title="No commissions yet"
            description="Add a plan and a salesperson, and name them on an invoice."
          />
        }
      />
    </>
  )
}
