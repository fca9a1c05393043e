import { useState } from 'react'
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
import { useItems } from '../items/useItems.ts'
import { EntryPreview } from '../kit/EntryPreview.tsx'
import { type LineColumn, LineGrid } from '../kit/LineGrid.tsx'
import { ItemPicker, useWarehouses, WarehousePicker } from '../kit/pickers.tsx'
import { balancesOf, useStockLocations } from '../kit/stock.ts'
import { useDefaultAccounts } from '../kit/useDefaultAccounts.ts'
import { buildTransferIssuePosting, planTransferIssue } from './transferRules.ts'
import { issueTransfer } from './transfers.ts'

interface TransferLine {
  key: string
  item_id: string | null
  quantity: string
  description: string
}

const blankLine = (item_id: string | null = null): TransferLine => ({
  key: crypto.randomUUID(),
  item_id,
  quantity: '',
  description: '',
})
const isBlank = ({ item_id, quantity, description }: TransferLine) =>
  !item_id && !quantity && !description

interface NewTransferDialogProps {
  at?: { item_id: string; warehouse_id: string | null }
  onClose: () => void
}

export function NewTransferDialog({ at, onClose }: NewTransferDialogProps) {
  const { companyId } = useCompanyContext()
  const { figure } = useFinanceFormats()
  const { items } = useItems()
  const { usual, active } = useWarehouses()
  const { locations } = useStockLocations()
  const { defaultAccount } = useDefaultAccounts()
  const [day, setDay] = useState<string | null>(localToday())
  const [from, setFrom] = useState(at?.warehouse_id ?? usual)
  const others = active.filter(({ id }) => id !== from)
  const [to, setTo] = useState(others.length === 1 ? others[0]!.id : null)
  const [notes, setNotes] = useState('')
  const [lines, setLines] = useState(() =>
    at ? [blankLine(at.item_id), blankLine()] : [blankLine()],
  )
  const entered = lines.filter((line) => !isBlank(line))
  const balances = balancesOf(locations)
  const plan = planTransferIssue(
    { from_warehouse_id: from, to_warehouse_id: to },
    entered.map((line) => ({ ...line, line_id: line.key, quantity: toNumber(line.quantity) })),
    new Map(items.map((item) => [item.id, item])),
    balances,
    { inventory: defaultAccount('inventory') },
  )
  const posting = buildTransferIssuePosting(plan, defaultAccount('inventory_in_transit'))
  // Only what was typed is judged before it is sent.
  const problem = plan.validations.find(
    ({ line_id, code }) => code === 'same_warehouse' || (line_id && code !== 'bad_quantity'),
  )

  const issue = async () => {
    const [first] = plan.validations
    if (first) throw new Error(first.message)
    if (!posting.ok) throw new Error(posting.message)
    await issueTransfer(
      companyId!,
      {
        transfer_date: day ?? localToday(),
        from_warehouse_id: from!,
        to_warehouse_id: to!,
        notes: notes.trim() || null,
      },
      entered.map(({ item_id, quantity, description }) => ({
        item_id: item_id!,
        quantity: toNumber(quantity),
        description: description.trim() || null,
      })),
    )
  }

  const columns: LineColumn<TransferLine>[] = [
    {
      header: 'Item',
      width: 'minmax(10rem,2fr)',
      cell: (line, change, n) => (
        <ItemPicker
          aria-label={`Transfer line ${n} item`}
          value={line.item_id}
          onValueChange={(item_id) => change({ item_id })}
        />
      ),
    },
    {
      header: 'On hand',
      width: '5.5rem',
      align: 'right',
      cell: ({ item_id }) => (
        <span className="px-2 text-muted-foreground">
          {item_id && from
            ? figure(balances.get(stockBalanceKey(item_id, from))?.quantity ?? 0)
            : ''}
        </span>
      ),
    },
    {
      header: 'Quantity',
      width: '6.5rem',
      align: 'right',
      cell: (line, change, n) => (
        <NumericInput
          aria-label={`Transfer line ${n} quantity`}
          step="any"
          value={line.quantity}
          onChange={(quantity) => change({ quantity })}
        />
      ),
    },
    {
      header: 'Note',
      width: 'minmax(7rem,1fr)',
      cell: (line, change, n) => (
        <Input
          aria-label={`Transfer line ${n} note`}
          value={line.description}
          onValueChange={(description) => change({ description })}
        />
      ),
    },
  ]

  return (
    <FormDialog
      title="New transfer"
      submitLabel="Issue transfer"
      size="lg"
      onSubmit={issue}
      onClose={onClose}
    >
      <Field label="From">
        <WarehousePicker value={from} onValueChange={setFrom} />
      </Field>
      <Field label="To">
        <WarehousePicker value={to} onValueChange={setTo} />
      </Field>
      <Field label="Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Notes" optional>
        <Input value={notes} onValueChange={setNotes} />
      </Field>
      <LineGrid
        columns={columns}
        lines={lines}
        onChange={setLines}
        blank={blankLine}
        isBlank={isBlank}
        removeLabel={(n) => `Remove transfer line ${n}`}
        minWidth="34rem"
        footer={
          <div className="min-h-5">
            {problem ? (
              <p className="text-destructive text-xs">{problem.message}</p>
            ) : (
              <EntryPreview lines={posting.ok ? posting.lines : []} />
            )}
          </div>
        }
      />
    </FormDialog>
  )
}
