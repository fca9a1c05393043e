import { FileSpreadsheet, SearchX, Tags } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { roundTo } from '#lib/number.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { exportWorkbook } from '../../reports/kit/exportWorkbook.ts'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { ItemFormDialog } from './ItemFormDialog.tsx'
import { ItemRowActions } from './ItemRowActions.tsx'
import { isLow, itemTypeLabel } from './itemRules.ts'
import { itemsWorkbook } from './itemsWorkbook.ts'
import { type FinanceItem, useItems } from './useItems.ts'

const views = {
  active: 'Active',
  low: 'Low stock',
  archived: 'Archived',
}
type View = keyof typeof views

const fits: Record<View, (item: FinanceItem) => boolean> = {
  active: (item) => item.is_active,
  low: (item) => item.is_active && item.track_inventory && isLow(item),
  archived: (item) => !item.is_active,
}

export default function ItemsPage() {
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const { items, query, isError, refetch } = useItems()
  const mayEdit = [useMay('sales.edit'), useMay('purchases.edit')].some(Boolean)
  const [view, setView] = useState<View>('active')
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<FinanceItem | 'new'>()
  const shown = useMemo(
    () =>
      items.filter(
        (item) =>
          fits[view](item) && matchesSearch(search, [item.name, item.sku, item.description]),
      ),
    [items, view, search],
  )

  const columns = useMemo<Column<FinanceItem>[]>(() => {
    const price = (amount: number) => (amount > 0 ? formats.price(amount) : '—')
    return [
      {
        id: 'name',
        header: 'Name',
        sort: ({ name }) => name,
        cell: (item) => (
          <span className={cn(!item.is_active && 'opacity-60')}>
            {item.name}
            {item.sku && (
              <span className="ml-2 text-muted-foreground text-xs">SKU: {item.sku}</span>
            )}
          </span>
        ),
      },
      {
        id: 'type',
        spare: 3,
        header: 'Type',
        width: 100,
        sort: (item) => itemTypeLabel(item.item_type),
        cell: (item) => itemTypeLabel(item.item_type),
      },
      {
        id: 'bought',
        spare: 2,
        header: 'Purchase description',
        hidden: true,
        cell: (item) => item.purchase_description || '—',
      },
      {
        id: 'cost',
        spare: 4,
        header: 'Cost',
        width: 100,
        align: 'right',
        sort: (item) => item.cost_price,
        // An average has more decimals than anybody reads.
        cell: (item) => price(roundTo(item.cost_price, 4)),
      },
      {
        id: 'sold',
        spare: 1,
        header: 'Description',
        hidden: true,
        cell: (item) => item.description || '—',
      },
      {
        id: 'price',
        header: 'Sales price',
        width: 110,
        align: 'right',
        sort: (item) => item.unit_price,
        cell: (item) => price(item.unit_price),
      },
      {
        id: 'stock',
        header: 'Stock',
        width: 120,
        align: 'right',
        sort: (item) => (item.track_inventory ? item.quantity_on_hand : null),
        cell: (item) =>
          item.track_inventory ? (
            <span className={cn(isLow(item) && 'font-medium text-destructive')}>
              {formats.figure(item.quantity_on_hand)} {item.usage_unit || 'on hand'}
            </span>
          ) : (
            item.usage_unit || '—'
          ),
      },
      ...(mayEdit
        ? [
            {
              id: 'actions',
              header: '',
              width: 84,
              hideable: false,
              cell: (item: FinanceItem) => <ItemRowActions item={item} onEdit={setEdited} />,
            },
          ]
        : []),
    ]
  }, [formats, mayEdit])

  const toFile = (rows: readonly FinanceItem[], subtitle: string): Command => ({
    id: 'items.export',
    label: 'Export to Excel',
    icon: FileSpreadsheet,
    available: rows.length > 0 && company !== null,
    run: () =>
      exportWorkbook(
        itemsWorkbook(rows, {
          company: company!.legal_name || company!.name,
          subtitle,
          currency: formats.currency,
        }),
      ).catch((error) => financeToast.error(error, 'Excel export failed')),
  })

  return (
    <>
      <InventoryListHeader
        title="Items"
        subtitle="What you sell and buy: goods with their stock, and services."
        newLabel="New item"
        onNew={mayEdit ? () => setEdited('new') : undefined}
      />
      {isError ? (
        <InventoryLoadError message="Couldn't load items." onRetry={refetch} />
      ) : (
        <>
          <Toolbar>
            <SearchField label="Search items" value={search} onValueChange={setSearch} />
            <SegmentedControl
              label="Items shown"
              value={view}
              onValueChange={setView}
              options={Object.entries(views).map(([value, label]) => ({
                value: value as View,
                label,
              }))}
            />
            <CommandButton
              command={toFile(shown, `${views[view]} · ${plural(shown.length, 'item')}`)}
              className="ml-auto"
            />
          </Toolbar>
          <DataTable
            label="Items"
            fill
            columns={columns}
            rows={query.data && shown}
            rowId={idOf}
            onOpen={mayEdit ? setEdited : undefined}
            selectionCommands={(rows) => [toFile(rows, plural(rows.length, 'selected item'))]}
            empty={
              items.length > 0 ? (
                <EmptyState icon={SearchX} title="No items found" />
              ) : (
                <EmptyState
                  icon={Tags}
                  title="No items yet"
                  description="Goods and services that invoices, orders and bills pick from."
                  {...(mayEdit && { actionLabel: 'New item', onAction: () => setEdited('new') })}
                />
              )
            }
          />
        </>
      )}
      {edited && (
        <StockReady>
          <ItemFormDialog
            item={edited === 'new' ? undefined : edited}
            onClose={() => setEdited(undefined)}
          />
        </StockReady>
      )}
    </>
  )
}

const idOf = ({ id }: FinanceItem) => id
