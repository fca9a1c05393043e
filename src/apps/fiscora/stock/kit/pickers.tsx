import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { warehouses as warehouseRecords } from '../../trade/choices.ts'
import { useItems } from '../items/useItems.ts'

interface PickerProps {
  value: string | null
  onValueChange: (id: string) => void
  'aria-label'?: string
  placeholder?: string
  disabled?: boolean
}

/** One of the items that are kept in stock. */
export function ItemPicker({ placeholder = 'Item…', ...props }: PickerProps) {
  const { inventoryItems } = useItems()
  const { figure } = useFinanceFormats()
  const options = useMemo(
    () =>
      inventoryItems
        .filter(({ id, is_active }) => is_active || id === props.value)
        .map(({ id, name, sku, quantity_on_hand }) => ({
          value: id,
          text: sku ? `${sku} · ${name}` : name,
          code: sku,
          detail: figure(quantity_on_hand),
        })),
    [inventoryItems, props.value, figure],
  )
  return (
    <Combobox
      {...props}
      options={options}
      placeholder={placeholder}
      searchPlaceholder="Search items…"
      emptyText="No stocked item of this name."
      className="w-full"
    />
  )
}

export function useWarehouses() {
  const { companyId } = useCompanyContext()
  const { rows, query, isLoading } = warehouseRecords.useList(companyId)
  const nameOf = useMemo(() => {
    const names = new Map(rows.map(({ id, name }) => [id, name]))
    return (id: string | null) => (id && names.get(id)) || '—'
  }, [rows])
  const active = useMemo(() => rows.filter(({ is_active }) => is_active), [rows])
  return {
    warehouses: rows,
    active,
    query,
    isLoading,
    nameOf,
    /** Where new lines begin. */
    usual: (active.find(({ is_default }) => is_default) ?? active[0])?.id ?? null,
  }
}

export function WarehousePicker({ placeholder = 'Warehouse…', ...props }: PickerProps) {
  const { warehouses } = useWarehouses()
  return (
    <Select
      {...props}
      placeholder={placeholder}
      options={warehouses
        .filter(({ id, is_active }) => is_active || id === props.value)
        .map(({ id, name }) => ({ value: id, label: name }))}
      className="w-full"
    />
  )
}
