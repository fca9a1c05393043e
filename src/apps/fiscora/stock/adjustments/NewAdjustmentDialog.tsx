import { useMemo, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { exactSum, toNumber, typedNumber } from '#lib/number.ts'
import {
  applyStockMovement,
  StockRuleError,
  stockBalanceKey,
} from '#lib/trade/applyStockMovement.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { useItems } from '../items/useItems.ts'
import { EntryPreview } from '../kit/EntryPreview.tsx'
import { type LineColumn, LineGrid } from '../kit/LineGrid.tsx'
import { ItemPicker, useWarehouses, WarehousePicker } from '../kit/pickers.tsx'
import { balancesOf, signClass, signed, useStockLocations } from '../kit/stock.ts'
import { useDefaultAccounts } from '../kit/useDefaultAccounts.ts'
import {
  type AdjustmentImpact,
  adjustmentPostingMessage,
  adjustmentReasons,
  buildAdjustmentPosting,
  resolveAdjustmentAccount,
} from './adjustmentRules.ts'
import { postAdjustment } from './adjustments.ts'

interface AdjustmentLine {
  key: string
  item_id: string | null
  warehouse_id: string | null
  reason: string
  quantity: string
  unit_cost: string
  value: string
  note: string
}

const blankLine = (warehouse_id: string | null = null): AdjustmentLine => ({
  key: crypto.randomUUID(),
  item_id: null,
  warehouse_id,
  reason: 'shrinkage',
  quantity: '',
  unit_cost: '',
  value: '',
  note: '',
})

const reasonOptions = Object.entries(adjustmentReasons).map(([value, { label }]) => ({
  value,
  label,
}))

const counterAccounts = (id: string | null) =>
  id
    ? {
        shrinkage_account_id: id,
        write_off_account_id: id,
        gain_account_id: id,
        revaluation_account_id: id,
      }
    : {}

interface NewAdjustmentDialogProps {
  /** Where it was opened from: what is to be corrected. */
  at?: { item_id: string; warehouse_id: string | null }
  onClose: () => void
}

export function NewAdjustmentDialog({ at, onClose }: NewAdjustmentDialogProps) {
  const { companyId } = useCompanyContext()
  const { money, currency } = useFinanceFormats()
  const { items } = useItems()
  const { usual } = useWarehouses()
  const { locations } = useStockLocations()
  const { accounts, defaultAccount } = useDefaultAccounts()
  const [day, setDay] = useState<string | null>(localToday())
  const [number, setNumber] = useState('')
  const [description, setDescription] = useState('')
  const [notes, setNotes] = useState('')
  /** In place of the accounts that the reasons name. */
  const [against, setAgainst] = useState<string | null>(null)
  const [allowNegative, setAllowNegative] = useState(false)
  const [lines, setLines] = useState(() =>
    at
      ? [{ ...blankLine(at.warehouse_id ?? usual), item_id: at.item_id }, blankLine(usual)]
      : [blankLine(usual)],
  )
  // A warehouse alone is what every line begins with.
  const isBlank = (line: AdjustmentLine) =>
    !line.item_id && !line.quantity && !line.value && !line.unit_cost && !line.note
  const entered = lines.filter((line) => !isBlank(line))

  const plan = useMemo(() => {
    const own = counterAccounts(against)
    const balances = balancesOf(locations)
    const impacts: AdjustmentImpact[] = []
    try {
      for (const line of lines) {
        const { item_id, warehouse_id, reason } = line
        const item = items.find(({ id }) => id === item_id)
        if (!item || !warehouse_id || !(toNumber(line.quantity) || toNumber(line.value))) continue
        const key = stockBalanceKey(item.id, warehouse_id)
        const override = typedNumber(line.unit_cost)
        const quantity_delta = toNumber(line.quantity)
        const { next, movement } = applyStockMovement(
          balances.get(key),
          {
            item_id: item.id,
            warehouse_id,
            source_type: 'adjustment',
            quantity_delta,
            value_delta: toNumber(line.value),
            unit_cost: override ?? (balances.get(key)?.avg_cost || item.cost_price),
            override_unit_cost: override,
          },
          { allowNegativeStock: allowNegative },
        )
        balances.set(key, next)
        impacts.push({
          item_id: item.id,
          item_name: item.name,
          reason,
          quantity_delta,
          value_delta: movement.value_delta,
          inventory_account_id: item.inventory_account_id ?? defaultAccount('inventory'),
          counter_account_id: resolveAdjustmentAccount(reason, quantity_delta, own, defaultAccount)
            .account_id,
        })
      }
    } catch (error) {
      if (error instanceof StockRuleError) return { problem: error.message }
      throw error
    }
    if (impacts.length === 0) return {}
    const posting = buildAdjustmentPosting({ impacts })
    return posting.ok
      ? { lines: posting.lines, net: exactSum(impacts.map(({ value_delta }) => value_delta)) }
      : { problem: adjustmentPostingMessage(posting) }
  }, [lines, items, locations, allowNegative, against, defaultAccount])

  const post = async () => {
    if (!day) throw new Error('Pick an adjustment date before posting.')
    const whole = entered.filter(({ item_id, warehouse_id }) => item_id && warehouse_id)
    if (whole.length === 0)
      throw new Error('Add at least one line with item + warehouse before posting.')
    const partial = entered.find((line) => !whole.includes(line))
    if (partial) {
      throw new Error(
        `Line ${lines.indexOf(partial) + 1} is missing ${partial.item_id ? 'a warehouse' : 'an item'}. Complete or remove it before posting.`,
      )
    }
    await postAdjustment(
      companyId!,
      {
        header: {
          adjustment_date: day,
          ...(number.trim() && { adjustment_number: number.trim() }),
          description: description.trim() || null,
          notes: notes.trim() || null,
          ...counterAccounts(against),
        },
        lines: whole.map((line) => ({
          item_id: line.item_id!,
          warehouse_id: line.warehouse_id!,
          quantity_delta: toNumber(line.quantity),
          value_delta: typedNumber(line.value),
          unit_cost_override: typedNumber(line.unit_cost),
          reason: line.reason,
          description: line.note.trim() || null,
        })),
        allow_negative_stock: allowNegative,
      },
      money,
    )
  }

  const label = (n: number, name: string) => `Adjustment line ${n} ${name}`
  const columns: LineColumn<AdjustmentLine>[] = [
    {
      header: 'Item',
      width: 'minmax(8rem,2fr)',
      cell: (line, change, n) => (
        <ItemPicker
          aria-label={label(n, 'item')}
          value={line.item_id}
          onValueChange={(item_id) => change({ item_id })}
        />
      ),
    },
    {
      header: 'Warehouse',
      width: 'minmax(6rem,1fr)',
      cell: (line, change, n) => (
        <WarehousePicker
          aria-label={label(n, 'warehouse')}
          placeholder="WH…"
          value={line.warehouse_id}
          onValueChange={(warehouse_id) => change({ warehouse_id })}
        />
      ),
    },
    {
      header: 'Reason',
      width: '7.5rem',
      cell: (line, change, n) => (
        <Select
          aria-label={label(n, 'reason')}
          className="w-full"
          options={reasonOptions}
          value={line.reason}
          onValueChange={(reason) =>
            change({
              reason,
              ...(reason === 'revaluation' ? { quantity: '', unit_cost: '' } : { value: '' }),
            })
          }
        />
      ),
    },
    {
      header: 'Quantity',
      width: '5.5rem',
      align: 'right',
      cell: (line, change, n) => (
        <NumericInput
          aria-label={label(n, 'quantity delta')}
          allowNegative
          step="any"
          placeholder={line.reason === 'revaluation' ? '0' : '± qty'}
          disabled={line.reason === 'revaluation'}
          value={line.quantity}
          onChange={(quantity) => change({ quantity })}
        />
      ),
    },
    {
      header: 'Unit cost',
      width: '5.5rem',
      align: 'right',
      cell: (line, change, n) => (
        <NumericInput
          aria-label={label(n, 'unit cost')}
          step="any"
          placeholder="auto"
          disabled={line.reason === 'revaluation'}
          value={line.unit_cost}
          onChange={(unit_cost) => change({ unit_cost })}
        />
      ),
    },
    {
      header: 'Value',
      width: '5.5rem',
      align: 'right',
      cell: (line, change, n) => (
        <NumericInput
          aria-label={label(n, 'value delta')}
          allowNegative
          currency={currency}
          placeholder={line.reason === 'revaluation' ? '± value' : 'auto'}
          disabled={line.reason !== 'revaluation'}
          value={line.value}
          onChange={(value) => change({ value })}
        />
      ),
    },
    {
      header: 'Note',
      width: 'minmax(5rem,1fr)',
      cell: (line, change, n) => (
        <Input
          aria-label={label(n, 'note')}
          placeholder="Optional note"
          value={line.note}
          onValueChange={(note) => change({ note })}
        />
      ),
    },
  ]

  return (
    <FormDialog
      title="New adjustment"
      submitLabel="Post adjustment"
      size="xl"
      className="grid-cols-4"
      onSubmit={post}
      onClose={onClose}
    >
      <Field label="Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Number" optional>
        <Input value={number} placeholder="Next in sequence" onValueChange={setNumber} />
      </Field>
      <Field label="Description" optional>
        <Input value={description} onValueChange={setDescription} />
      </Field>
      <Field label="Notes" optional>
        <Input value={notes} onValueChange={setNotes} />
      </Field>
      <LineGrid
        columns={columns}
        lines={lines}
        onChange={setLines}
        blank={() => blankLine(usual)}
        isBlank={isBlank}
        removeLabel={(n) => `Remove adjustment line ${n}`}
        minWidth="49.5rem"
        footer={
          <div className="flex min-h-5 items-center justify-between gap-4">
            {plan.problem ? (
              <p className="text-destructive text-xs">{plan.problem}</p>
            ) : (
              <EntryPreview lines={plan.lines ?? []} />
            )}
            <p className="ml-auto shrink-0 tabular-nums">
              Net value{' '}
              <span className={`font-semibold ${signClass(plan.net ?? 0)}`}>
                {plan.net ? signed(plan.net, money) : money(0)}
              </span>
            </p>
          </div>
        }
      />
      <Field
        label="Post against"
        optional
        className="col-span-2"
        help="The reason decides. Choose goods in transit to clear what a transfer lost."
      >
        <AccountPicker
          aria-label="Post against"
          accounts={accounts}
          value={against}
          onValueChange={setAgainst}
        />
      </Field>
      <div className="col-span-2 pt-1">
        <Checkbox
          label="Allow negative stock"
          description="Lets a line take out more than the books say is there."
          checked={allowNegative}
          onCheckedChange={setAllowNegative}
        />
      </div>
    </FormDialog>
  )
}
