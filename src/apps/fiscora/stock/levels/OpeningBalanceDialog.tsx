import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { stockBalanceKey } from '#lib/trade/applyStockMovement.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { useItems } from '../items/useItems.ts'
import { EntryPreview } from '../kit/EntryPreview.tsx'
import { type LineColumn, LineGrid } from '../kit/LineGrid.tsx'
import { ItemPicker, useWarehouses, WarehousePicker } from '../kit/pickers.tsx'
import { changeStock, useStockLocations } from '../kit/stock.ts'
import { useDefaultAccounts } from '../kit/useDefaultAccounts.ts'
import {
  buildOpeningBalancePosting,
  previewOpeningBalanceImpact,
  validateOpeningBalance,
} from './openingRules.ts'

interface TypedLine {
  key: string
  item_id: string | null
  warehouse_id: string | null
  quantity: string
  unit_cost: string
}

const blankLine = (warehouse_id: string | null): TypedLine => ({
  key: crypto.randomUUID(),
  item_id: null,
  warehouse_id,
  quantity: '',
  unit_cost: '',
})
const isBlank = ({ item_id, quantity, unit_cost }: TypedLine) => !item_id && !quantity && !unit_cost

/** What was in stock before the company kept it here. */
export function OpeningBalanceDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { money, figure, cost } = useFinanceFormats()
  const { items } = useItems()
  const { usual } = useWarehouses()
  const { locations } = useStockLocations()
  const { accounts, defaultAccount } = useDefaultAccounts()
  const [day, setDay] = useState<string | null>(localToday())
  const [reference, setReference] = useState('')
  const [equity, setEquity] = useState(() => defaultAccount('opening_balance_equity'))
  const [typed, setTyped] = useState(() => [blankLine(usual)])
  const toLine = (line: TypedLine) => ({
    id: line.key,
    item_id: line.item_id,
    warehouse_id: line.warehouse_id,
    quantity: toNumber(line.quantity),
    unit_cost: toNumber(line.unit_cost),
  })
  const opening = {
    company_id: companyId,
    posting_date: day,
    reference,
    default_inventory_account_id: defaultAccount('inventory'),
    opening_equity_account_id: equity,
    itemInventoryAccounts: Object.fromEntries(
      items.map(({ id, inventory_account_id }) => [id, inventory_account_id]),
    ),
    lines: typed.filter((line) => !isBlank(line)).map(toLine),
  }
  const balances = new Map(
    locations.map((row) => [stockBalanceKey(row.item_id, row.warehouse_id), row]),
  )
  const preview = previewOpeningBalanceImpact(opening, balances)
  const posting = buildOpeningBalancePosting(opening)

  const post = async () => {
    const [issue] = validateOpeningBalance(opening)
    if (issue) {
      const at = typed.findIndex(({ key }) => key === issue.line_id)
      throw new Error(at < 0 ? issue.message : `Line ${at + 1}: ${issue.message}`)
    }
    await changeStock(
      () =>
        callDatabase('ledgra_post_opening_stock', {
          p_company_id: companyId!,
          p_opening: { posting_date: day, reference, opening_equity_account_id: equity },
          p_lines: opening.lines
            .filter(({ quantity }) => quantity > 0)
            .map(({ id: _, ...line }) => line),
        }),
      `Opening balance posted — ${money(posting.total)}`,
    )
  }

  const columns: LineColumn<TypedLine>[] = [
    {
      header: 'Item',
      width: 'minmax(10rem,2fr)',
      cell: (line, change) => (
        <ItemPicker
          aria-label="Opening balance line item"
          value={line.item_id}
          onValueChange={(item_id) => change({ item_id })}
        />
      ),
    },
    {
      header: 'Warehouse',
      width: 'minmax(8rem,1fr)',
      cell: (line, change) => (
        <WarehousePicker
          aria-label="Opening balance line warehouse"
          value={line.warehouse_id}
          onValueChange={(warehouse_id) => change({ warehouse_id })}
        />
      ),
    },
    {
      header: 'On hand',
      width: '5rem',
      align: 'right',
      cell: ({ item_id, warehouse_id }) => {
        const held = balances.get(stockBalanceKey(item_id ?? '', warehouse_id ?? ''))
        return held ? figure(held.quantity_on_hand) : '—'
      },
    },
    {
      header: 'Quantity',
      width: '6rem',
      align: 'right',
      cell: (line, change) => (
        <NumericInput
          aria-label="Opening balance line quantity"
          step="0.0001"
          value={line.quantity}
          onChange={(quantity) => change({ quantity })}
        />
      ),
    },
    {
      header: 'Unit cost',
      width: '6.5rem',
      align: 'right',
      cell: (line, change) => (
        <NumericInput
          aria-label="Opening balance line unit cost"
          step="0.01"
          value={line.unit_cost}
          onChange={(unit_cost) => change({ unit_cost })}
        />
      ),
    },
    {
      header: 'Value',
      width: '7rem',
      align: 'right',
      cell: (line) =>
        isBlank(line) ? '' : money(toNumber(line.quantity) * toNumber(line.unit_cost)),
    },
    {
      header: 'New average',
      width: '6.5rem',
      align: 'right',
      cell: (line) =>
        preview
          .filter(
            ({ item_id, warehouse_id }) =>
              item_id === line.item_id && warehouse_id === line.warehouse_id,
          )
          .map(({ new_avg_cost }) => cost(new_avg_cost))[0] ?? '—',
    },
  ]

  return (
    <FormDialog
      title="Opening balances"
      description="The stock you already had, at what it cost. It goes to the inventory accounts against Opening Balance Equity."
      submitLabel="Post opening balance"
      size="xl"
      className="grid-cols-3"
      onSubmit={post}
      onClose={onClose}
    >
      <Field label="Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Reference" optional>
        <Input value={reference} placeholder="FY27" onValueChange={setReference} />
      </Field>
      <Field label="Equity account">
        <AccountPicker
          aria-label="Equity account"
          accounts={accounts}
          value={equity}
          onValueChange={setEquity}
        />
      </Field>
      <LineGrid
        columns={columns}
        lines={typed}
        onChange={setTyped}
        blank={() => blankLine(usual)}
        isBlank={isBlank}
        removeLabel={() => 'Remove opening balance line'}
        minWidth="49.5rem"
        footer={
          <div className="flex min-h-5 items-center justify-between gap-4">
            <EntryPreview lines={posting.lines} />
            <p className="ml-auto shrink-0 tabular-nums">
              Total <span className="font-semibold">{money(posting.total)}</span>
            </p>
          </div>
        }
      />
    </FormDialog>
  )
}
