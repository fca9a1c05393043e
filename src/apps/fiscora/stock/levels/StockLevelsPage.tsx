import { Boxes, Package, TriangleAlert } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { FinanceTableSkeleton } from '../../kit/states.tsx'
import { isLow } from '../items/itemRules.ts'
import { type FinanceItem, useItems } from '../items/useItems.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { OpeningBalanceDialog } from './OpeningBalanceDialog.tsx'
import { useStockCommands } from './useStockCommands.tsx'

const title = 'Stock Levels'

export default function StockLevelsPage() {
  const { open } = useFrame()
  const { figure } = useFinanceFormats()
  const { inventoryItems, lowStockItems, isLoading, isError, refetch } = useItems()
  const canPost = useMay('purchases.post')
  const { commandsOf, dialog } = useStockCommands()
  const [isOpening, setIsOpening] = useState(false)
  const columns = useMemo<Column<FinanceItem>[]>(
    () => [
      {
        id: 'item',
        header: 'Item',
        sort: ({ name }) => name,
        cell: ({ name }) => (
          <span className="inline-flex items-center gap-2">
            <Package aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            {name}
          </span>
        ),
      },
      {
        id: 'sku',
        spare: 1,
        header: 'SKU',
        width: 160,
        sort: ({ sku }) => sku,
        cell: ({ sku }) => sku || '—',
      },
      {
        id: 'held',
        header: 'On Hand',
        width: 130,
        align: 'right',
        sort: (item) => item.quantity_on_hand,
        cell: (item) => figure(item.quantity_on_hand),
      },
      {
        id: 'reorder',
        spare: 2,
        header: 'Reorder Point',
        width: 150,
        align: 'right',
        sort: (item) => item.reorder_point,
        cell: (item) => item.reorder_point ?? '—',
      },
      {
        id: 'status',
        header: 'Status',
        width: 130,
        sort: (item) => (isLow(item) ? 0 : 1),
        cell: (item) =>
          isLow(item) ? (
            <Badge tone="destructive">
              <TriangleAlert aria-hidden className="size-3" />
              Low Stock
            </Badge>
          ) : (
            <Badge tone="success">OK</Badge>
          ),
      },
    ],
    [figure],
  )

  if (isLoading) {
    return (
      <>
        <InventoryListHeader title={title} />
        <FinanceTableSkeleton cellWidths={['60%', '50%', '40%', '40%', '50%']} />
      </>
    )
  }
  if (isError) {
    return (
      <>
        <InventoryListHeader title={title} />
        <InventoryLoadError message="Couldn't load stock levels." onRetry={refetch} />
      </>
    )
  }
  return (
    <>
      <InventoryListHeader
        title={title}
        subtitle={`${inventoryItems.length} tracked items, ${lowStockItems.length} low`}
      >
        {canPost && inventoryItems.length > 0 && (
          <Button variant="outline" size="sm" onClick={() => setIsOpening(true)}>
            Opening balances
          </Button>
        )}
      </InventoryListHeader>
      <DataTable
        label="Stock levels"
        fill
        columns={columns}
        rows={inventoryItems}
        rowId={({ id }) => id}
        rowCommands={
          canPost ? (item) => commandsOf({ item_id: item.id, warehouse_id: null }) : undefined
        }
        empty={
          <EmptyState
            icon={Boxes}
            title="No tracked items"
            description="Enable inventory tracking on items to see stock levels here."
            actionLabel="Open items"
            onAction={() => open('items')}
          />
        }
      />
      {isOpening && (
        <StockReady>
          <OpeningBalanceDialog onClose={() => setIsOpening(false)} />
        </StockReady>
      )}
      {dialog}
    </>
  )
}
