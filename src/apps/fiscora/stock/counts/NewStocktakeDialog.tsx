import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { localToday } from '#lib/day.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { stockBalanceKey } from '#lib/trade/applyStockMovement.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useItems } from '../items/useItems.ts'
import { useWarehouses, WarehousePicker } from '../kit/pickers.tsx'
import { balancesOf, useStockLocations } from '../kit/stock.ts'
import { createStockCount } from './counts.ts'

type Scope = 'in_stock' | 'all' | 'selected'

const scopes: { value: Scope; label: string }[] = [
  { value: 'in_stock', label: 'What is there' },
  { value: 'all', label: 'All items' },
  { value: 'selected', label: 'Chosen items' },
]

interface NewStocktakeDialogProps {
  onCreated: (id: string) => void
  onClose: () => void
}

export function NewStocktakeDialog({ onCreated, onClose }: NewStocktakeDialogProps) {
  const { companyId } = useCompanyContext()
  const { inventoryItems } = useItems()
  const { usual } = useWarehouses()
  const { locations } = useStockLocations()
  const [warehouse, setWarehouse] = useState(usual)
  const [day, setDay] = useState<string | null>(localToday())
  const [scope, setScope] = useState<Scope>('in_stock')
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const [isBlind, setIsBlind] = useState(false)
  const [notes, setNotes] = useState('')
  const [search, setSearch] = useState('')
  const { figure } = useFinanceFormats()
  const balances = balancesOf(locations)
  const held = (id: string) => balances.get(stockBalanceKey(id, warehouse ?? ''))?.quantity ?? 0
  const active = inventoryItems.filter(({ id, is_active }) => is_active || held(id) !== 0)
  const counted = active.filter(
    ({ id }) => scope === 'all' || (scope === 'in_stock' ? held(id) !== 0 : chosen.has(id)),
  )

  const create = async () => {
    if (!warehouse) throw new Error('Pick a warehouse')
    if (counted.length === 0) throw new Error('Pick at least one item to count')
    const count = await createStockCount(
      companyId!,
      {
        warehouse_id: warehouse,
        count_date: day ?? localToday(),
        scope,
        blind_count: isBlind,
        notes: notes.trim() || null,
      },
      counted.map(({ id }) => id),
    )
    onCreated(count.id)
  }
  return (
    <FormDialog
      title="New stocktake"
      submitLabel={counted.length ? `Count ${plural(counted.length, 'item')}` : 'Count'}
      onSubmit={create}
      onClose={onClose}
    >
      <Field label="Warehouse">
        <WarehousePicker value={warehouse} onValueChange={setWarehouse} />
      </Field>
      <Field label="Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <SegmentedControl
        label="What is counted"
        className="col-span-full"
        options={scopes}
        value={scope}
        onValueChange={setScope}
      />
      {scope === 'selected' && (
        <div className="col-span-full flex flex-col gap-2">
          <SearchField label="Search items" value={search} onValueChange={setSearch} />
          <div className="grid max-h-52 gap-2 overflow-y-auto rounded-lg border p-3">
            {active
              .filter(({ name, sku }) => matchesSearch(search, [name, sku]))
              .map(({ id, name }) => (
                <Checkbox
                  key={id}
                  label={`${name} (${figure(held(id))})`}
                  checked={chosen.has(id)}
                  onCheckedChange={(isChosen) => {
                    const next = new Set(chosen)
                    if (isChosen) next.add(id)
                    else next.delete(id)
                    setChosen(next)
                  }}
                />
              ))}
          </div>
        </div>
      )}
      <Field label="Notes" optional className="col-span-full">
        <Input value={notes} onValueChange={setNotes} />
      </Field>
      <div className="col-span-full">
        <Checkbox
          label="Blind count"
          description="Whoever counts doesn't see what the books expect."
          checked={isBlind}
          onCheckedChange={setIsBlind}
        />
      </div>
    </FormDialog>
  )
}
