import { FilePlus2, ShoppingCart } from 'lucide-react'
import { useMemo } from 'react'
import type { Command } from '#core/ui/commands.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DocumentList } from '../../trade/DocumentList.tsx'
import type { Listed } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { OrderStatus, orderStatuses } from './orderStatus.tsx'

type Order = Listed<'purchase_order'>

const filters = ['draft', 'sent', 'partial', 'received', 'cancelled'].map((value) => ({
  value,
  label: value === 'draft' ? 'Drafts' : orderStatuses[value]!,
}))

export function PurchaseOrderList({ onOpen }: { onOpen: (id: string) => void }) {
  const formats = useFinanceFormats()
  const canEdit = useMay('purchases.edit')
  const { paperCommand, paperDialog } = usePaper('purchase_order')
  const add: Command = {
    id: 'purchase-order.add',
    label: 'New purchase order',
    icon: FilePlus2,
    shortcut: 'n',
    run: () => onOpen('new'),
  }
  const columns = useMemo<Column<Order>[]>(
    () => [
      {
        id: 'po_number',
        header: 'Number',
        width: 120,
        sort: (order) => order.po_number,
        cell: (order) => order.po_number,
      },
      {
        id: 'contact_name',
        minWidth: 160,
        header: 'Vendor',
        sort: (order) => order.contact_name,
        cell: (order) => order.contact_name,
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
        id: 'order_date',
        spare: 3,
        header: 'Ordered',
        width: 120,
        sort: (order) => order.order_date,
        cell: (order) => formats.day(order.order_date),
      },
      {
        id: 'expected_date',
        spare: 2,
        header: 'Expected',
        width: 120,
        sort: (order) => order.expected_date,
        cell: (order) => order.expected_date && formats.day(order.expected_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 140,
        sort: (order) => order.status,
        cell: (order) => <OrderStatus status={order.status} />,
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
        kind="purchase_order"
        label="Purchase orders"
        icon={ShoppingCart}
        filters={filters}
        columns={columns}
        add={canEdit ? add : undefined}
        onOpen={({ id }) => onOpen(id)}
        rowCommands={({ id, po_number }) => [paperCommand(id, po_number)]}
        workbook={(orders, status) => ({
          filename: `purchase-orders-${new Date().toISOString().slice(0, 10)}`,
          title: 'Purchase Orders',
          subtitle:
            status === 'all' ? 'All purchase orders' : `Status: ${orderStatuses[status] ?? status}`,
          sheets: [
            {
              name: 'Purchase Orders',
              columns: [
                { header: 'PO #', width: 16 },
                { header: 'Vendor', width: 30 },
                { header: 'Date', kind: 'date' },
                { header: 'Expected', kind: 'date' },
                { header: 'Status', width: 12 },
                { header: 'Currency', width: 10 },
                { header: 'Total', kind: 'money' },
              ],
              rows: orders.map((order) => ({
                kind: 'data',
                cells: [
                  order.po_number,
                  order.contact_name,
                  order.order_date,
                  order.expected_date,
                  orderStatuses[order.status] ?? orderStatuses.draft!,
                  (order.currency || formats.currency).toUpperCase(),
                  order.total,
                ],
              })),
              note: "Totals are shown in each purchase order's own currency.",
            },
          ],
        })}
        description="What you order from your vendors, until it has come and is billed."
      />
      {paperDialog}
    </>
  )
}
