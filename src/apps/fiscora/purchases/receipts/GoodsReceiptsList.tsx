import { useQuery } from '@tanstack/react-query'
import { PackageCheck, Warehouse } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { utcToday } from '#lib/day.ts'
import { matchesSearch } from '#lib/text.ts'
import { summariseGoodsReceipts } from '#lib/trade/goodsReceipts.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { type GoodsReceipt, goodsReceipts } from './goodsReceipts.ts'
import { ReceiptStatus } from './ReceiptStatus.tsx'

export function GoodsReceiptsList() {
  const { companyId } = useCompanyContext()
  const { open } = useFrame()
  const formats = useFinanceFormats()
  const query = useQuery(goodsReceipts(companyId))
  const [search, setSearch] = useState('')
  const summary = summariseGoodsReceipts(query.data ?? [], formats.currency, utcToday())
  const amounts = (sums: Record<string, number>) =>
    Object.entries(sums)
      .map(([currency, amount]) => formats.money(amount, currency))
      .join(' · ') || formats.money(0)
  const rows = query.data?.filter((receipt) =>
    matchesSearch(search, [
      receipt.grn_number,
      receipt.po_number,
      receipt.vendor_name,
      receipt.reference,
    ]),
  )
  const columns = useMemo<Column<GoodsReceipt>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 120,
        sort: (receipt) => receipt.grn_number,
        cell: (receipt) => receipt.grn_number || '—',
      },
      {
        id: 'date',
        spare: 4,
        header: 'Received',
        width: 120,
        sort: (receipt) => receipt.receipt_date,
        cell: (receipt) => formats.day(receipt.receipt_date),
      },
      {
        id: 'order',
        spare: 5,
        header: 'Order',
        width: 110,
        sort: (receipt) => receipt.po_number,
        cell: (receipt) => receipt.po_number ?? '—',
      },
      {
        id: 'vendor',
        minWidth: 160,
        header: 'Vendor',
        sort: (receipt) => receipt.vendor_name,
        cell: (receipt) => receipt.vendor_name ?? '—',
      },
      {
        id: 'warehouse',
        spare: 3,
        header: 'Warehouse',
        width: 140,
        sort: (receipt) => receipt.warehouse_name,
        cell: ({ warehouse_name }) =>
          warehouse_name ? (
            <span className="inline-flex items-center gap-1.5">
              <Warehouse aria-hidden className="size-3.5 text-muted-foreground" />
              {warehouse_name}
            </span>
          ) : (
            '—'
          ),
      },
      {
        id: 'lines',
        spare: 1,
        header: 'Lines',
        width: 70,
        align: 'right',
        hidden: true,
        sort: (receipt) => receipt.line_count,
        cell: (receipt) => receipt.line_count,
      },
      {
        id: 'quantity',
        spare: 2,
        header: 'Quantity',
        width: 90,
        align: 'right',
        sort: (receipt) => receipt.total_received_qty,
        cell: (receipt) => formats.figure(receipt.total_received_qty),
      },
      {
        id: 'value',
        header: 'Value',
        width: 120,
        align: 'right',
        sort: (receipt) => receipt.total_value,
        cell: ({ total_value, po_currency }) =>
          formats.money(total_value, (po_currency ?? formats.currency).toUpperCase()),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: (receipt) => receipt.status,
        cell: (receipt) => <ReceiptStatus status={receipt.status} />,
      },
    ],
    [formats],
  )
  return (
    <>
      <FigureRow>
        <Figure label="Received" value={amounts(summary.postedByCurrency)} />
        <Figure label="In the last 30 days" value={amounts(summary.last30ByCurrency)} />
        <Figure label="Receipts" value={summary.countByStatus.posted} />
      </FigureRow>
      <Toolbar>
        <SearchField label="Search goods receipts" value={search} onValueChange={setSearch} />
      </Toolbar>
      <DataTable
        label="Goods receipts"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ id }) => id}
        onOpen={({ id }) => open(`goods-receipts/${id}`)}
        fill
        empty={
          <NoRows
            icon={PackageCheck}
            name="goods receipts"
            isFiltered={search !== ''}
            onShowAll={() => setSearch('')}
            description="Open a purchase order when its goods have come, and receive them there."
            actionLabel="Open purchase orders"
            onAction={() => open('purchase-orders')}
          />
        }
      />
    </>
  )
}
