import { ClipboardList, FilePlus2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentList } from '../../trade/DocumentList.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import type { Listed } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { orderCommands } from './orderCommands.ts'

type Order = Listed<'sales_order'>

const filters = [
  { value: 'draft', label: 'Drafts' },
  { value: 'open', label: 'Open' },
  { value: 'confirmed', label: 'Confirmed' },
  { value: 'partially_shipped', label: 'Part shipped' },
  { value: 'shipped', label: 'Shipped' },
  { value: 'closed', label: 'Closed' },
]

export function SalesOrderList({ onOpen }: { onOpen: (id: string) => void }) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { paperCommand, paperDialog } = usePaper('sales_order')
  const add: Command = {
    id: 'order.add',
    label: 'New sales order',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useMemo<Column<Order>[]>(
    () => [
      {
        id: 'order_number',
        header: 'Number',
        width: 120,
        sort: (order) => order.order_number,
        cell: (order) => order.order_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Customer',
        sort: (order) => order.contact_name,
        cell: (order) => order.contact_name ?? 'Unnamed customer',
      },
      {
        id: 'reference',
        spare: 1,
        header: 'Reference',
        width: 140,
        hidden: true,
        sort: (order) => order.reference,
        cell: (order) => order.reference,
      },
      {
        id: 'issue_date',
        spare: 2,
        header: 'Ordered',
        width: 120,
        sort: (order) => order.issue_date,
        cell: (order) => formats.day(order.issue_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 150,
        sort: (order) => order.status,
        cell: (order) => <DocumentStatus status={order.status} />,
      },
      {
        id: 'total',
        header: 'Total',
        width: 140,
        align: 'right',
        sort: (order) => order.total,
        cell: (order) => formats.money(order.total, order.currency),
      },
    ],
    [formats],
  )
  return (
    <>
      <DocumentList
        kind="sales_order"
        label="Sales orders"
        icon={ClipboardList}
        filters={filters}
        columns={columns}
        add={canEdit ? add : undefined}
        onOpen={({ id }) => onOpen(id)}
        rowCommands={(order) => [
          paperCommand(order.id, order.order_number),
          ...orderCommands(order, { canEdit, confirm, open }).toReversed(),
        ]}
        workbook={(orders, status) => ({
          filename: 'sales-orders',
          title: 'Sales Orders',
          subtitle: status === 'all' ? 'All orders' : `Status: ${status}`,
          sheets: [
            {
              name: 'Sales Orders',
              columns: [
                { header: 'Order #', width: 16 },
                { header: 'Customer', width: 30 },
                { header: 'Date', kind: 'date' },
                { header: 'Status', width: 12 },
                { header: 'Currency', width: 10, align: 'center' },
                { header: 'Total', kind: 'money' },
              ],
              rows: orders.map((order) => ({
                kind: 'data',
                cells: [
                  order.order_number,
                  order.contact_name ?? 'Unnamed customer',
                  order.issue_date,
                  order.status,
                  order.currency,
                  order.total,
                ],
              })),
            },
          ],
        })}
        description="What your customers have ordered, until it is delivered and invoiced."
      />
      {paperDialog}
    </>
  )
}
