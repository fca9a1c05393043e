import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toNumber, typedNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import {
  buildPackage,
  useOpenSalesOrdersForPacking,
  useSalesOrderLinesForPacking,
} from './packages.ts'

interface Packed {
  remaining: number
  item: { quantity_on_hand: number; track_inventory: boolean } | null
}

/** All that is still to be sent, as far as it is there. */
const packable = ({ remaining, item }: Packed) =>
  item?.track_inventory ? Math.min(remaining, Math.max(item.quantity_on_hand, 0)) : remaining

/** Packs what is still to be sent of an order: all that is in stock, unless someone says otherwise. */
export function PackDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { figure } = useFinanceFormats()
  const orders = useOpenSalesOrdersForPacking().data ?? []
  const [order, setOrder] = useState<string | null>(null)
  const query = useSalesOrderLinesForPacking(order)
  const [typed, setTyped] = useState<Record<string, string>>({})
  const [weight, setWeight] = useState('')
  const [notes, setNotes] = useState('')
  const pack = async () => {
    if (!order) return { order: 'Choose the order that it is for.' }
    await buildPackage(
      companyId!,
      { sales_order_id: order, weight: typedNumber(weight), notes: notes.trim() || null },
      (query.data ?? []).map((line) => ({
        line_id: line.id,
        quantity: toNumber(typed[line.id] ?? packable(line)),
      })),
    )
    return {}
  }
  return (
    <FormDialog
      title="New package"
      submitLabel="Pack"
      size="lg"
      canSubmit={order === null || Boolean(query.data?.length)}
      onSubmit={pack}
      onClose={onClose}
    >
      <Field label="Sales order" name="order" className="col-span-full">
        <Combobox
          options={orders.map(({ id, order_number, contact }) => ({
            value: id,
            text: `${order_number} · ${contact?.display_name || contact?.name || 'Walk-in Customer'}`,
          }))}
          value={order}
          onValueChange={setOrder}
          placeholder={orders.length ? 'Select…' : 'No open orders'}
        />
      </Field>
      {order && (
        <div className="col-span-full">
          <QueryView
            query={query}
            failure="The order's lines could not be loaded."
            empty={<p className="text-muted-foreground">Everything on this order is packed.</p>}
          >
            {(lines) => (
              <table className="w-full [&_td]:h-11 [&_td]:px-2 [&_th]:h-9 [&_th]:px-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
                <thead>
                  <tr className="border-b text-left">
                    <th>Item</th>
                    <th className="w-24 text-right">In stock</th>
                    <th className="w-24 text-right">To send</th>
                    <th className="w-32 text-right">Packing</th>
                  </tr>
                </thead>
                <tbody className="divide-y">
                  {lines.map((line) => {
                    const { id, description, item, remaining } = line
                    const name = description || item?.name || 'Line'
                    return (
                      <tr key={id}>
                        <td>{name}</td>
                        <td className="text-right tabular-nums">
                          {item?.track_inventory ? figure(item.quantity_on_hand) : '—'}
                        </td>
                        <td className="text-right tabular-nums">{figure(remaining)}</td>
                        <td>
                          <NumericInput
                            aria-label={`Pack quantity for ${name}`}
                            step="any"
                            className="[&_input]:text-right"
                            value={typed[id] ?? String(packable(line))}
                            onChange={(text) => setTyped((before) => ({ ...before, [id]: text }))}
                          />
                        </td>
                      </tr>
                    )
                  })}
                </tbody>
              </table>
            )}
          </QueryView>
        </div>
      )}
      <Field label="Weight" optional>
        <NumericInput value={weight} step="0.01" suffix="kg" onChange={setWeight} />
      </Field>
      <Field label="Notes" optional>
        <Input value={notes} onValueChange={setNotes} />
      </Field>
    </FormDialog>
  )
}
