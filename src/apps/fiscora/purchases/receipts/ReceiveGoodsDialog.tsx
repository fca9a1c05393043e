import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { numberText, roundTo, toNumber, typedNumber } from '#lib/number.ts'
import { validateReceiptLines } from '#lib/trade/goodsReceipts.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { warehouses } from '../../trade/choices.ts'
import type { WholeDocument } from '../../trade/documents.ts'
import { postGoodsReceipt } from './goodsReceipts.ts'

interface ReceiveGoodsDialogProps {
  order: WholeDocument<'purchase_order'>
  onClose: () => void
}

/** What came of an order. Everything that is outstanding is filled in, since most deliveries are whole. */
export function ReceiveGoodsDialog({ order, onClose }: ReceiveGoodsDialogProps) {
  const { id, company_id, po_number, currency, exchange_rate } = order.document
  const formats = useFinanceFormats()
  const places = warehouses.useList(company_id).rows.filter(({ is_active }) => is_active)
  const usual = places.find(({ is_default }) => is_default) ?? places[0]
  const [day, setDay] = useState<string | null>(localToday())
  const [place, setPlace] = useState<string>()
  const [reference, setReference] = useState('')
  const [rate, setRate] = useState(numberText(exchange_rate))
  const isForeign = currency !== formats.currency
  const [lines, setLines] = useState(() =>
    order.lines
      .map((line) => {
        const cost = numberText(roundTo(line.amount / line.quantity, 6))
        const outstanding = roundTo(line.quantity - line.quantity_received, 6)
        return { line, outstanding, quantity: numberText(outstanding), cost, usualCost: cost }
      })
      .filter(({ outstanding }) => outstanding > 0),
  )
  const change = (at: number, changes: object) =>
    setLines((all) => all.map((each, i) => (i === at ? { ...each, ...changes } : each)))

  const submit = async () => {
    const found = validateReceiptLines(
      lines.map(({ line, outstanding, quantity }) => ({
        po_line_id: line.id,
        description: line.description,
        received_quantity: toNumber(quantity),
        outstanding,
      })),
    ).map(({ message }) => message)
    if (found.length > 0) throw new Error(found.join(' '))
    await postGoodsReceipt(company_id, {
      po_id: id,
      receipt_date: day ?? localToday(),
      warehouse_id: place ?? usual?.id ?? null,
      reference: reference.trim() || null,
      exchange_rate: isForeign ? typedNumber(rate) : null,
      lines: lines
        .filter(({ quantity }) => toNumber(quantity) > 0)
        .map(({ line, quantity, cost, usualCost }) => ({
          po_line_id: line.id,
          item_id: line.item_id,
          description: line.description,
          ordered_quantity: line.quantity,
          received_quantity: toNumber(quantity),
          // Without one the order's exact price counts.
          ...(cost !== usualCost && { unit_cost: toNumber(cost) }),
        })),
    })
  }
  return (
    <FormDialog
      title={`Receive goods for ${po_number}`}
      submitLabel="Receive"
      size="lg"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Received on">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      {places.length > 0 && (
        <Field label="Warehouse">
          <Select
            value={place ?? usual?.id}
            options={places.map(({ id: value, name }) => ({ value, label: name }))}
            onValueChange={setPlace}
          />
        </Field>
      )}
      <Field label="Reference" optional help="The vendor's delivery note, say.">
        <Input value={reference} onValueChange={setReference} />
      </Field>
      {isForeign && (
        <Field label={`${currency} for one ${formats.currency}`}>
          <NumericInput value={rate} step="0.0001" noFormat onChange={setRate} />
        </Field>
      )}
      <table className="col-span-2 w-full [&_td]:py-1 [&_td]:pr-2 [&_th]:h-8 [&_th]:pr-2 [&_th]:text-left [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
        <thead>
          <tr className="border-b">
            <th>Item</th>
            <th className="w-24">Outstanding</th>
            <th className="w-28">Received</th>
            <th className="w-36">Unit cost</th>
          </tr>
        </thead>
        <tbody>
          {lines.map(({ line, outstanding, quantity, cost }, at) => (
            <tr key={line.id}>
              <td className="max-w-0 truncate">{line.description}</td>
              <td className="tabular-nums">{formats.figure(outstanding)}</td>
              <td>
                <NumericInput
                  aria-label={`Received of ${line.description}`}
                  value={quantity}
                  step="any"
                  onChange={(value) => change(at, { quantity: value })}
                />
              </td>
              <td>
                <NumericInput
                  aria-label={`Unit cost of ${line.description}`}
                  value={cost}
                  step="0.01"
                  prefix={currency}
                  onChange={(value) => change(at, { cost: value })}
                />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </FormDialog>
  )
}
