import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ContactPicker } from '../../trade/ContactPicker.tsx'
import {
  changeFulfilment,
  useOpenSalesOrdersForPacking,
  useSalesOrderLinesForPacking,
} from '../packages/packages.ts'

/** Orders what a customer waits for from a vendor, who sends it to them. */
export function DropShipmentDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { currency, figure } = useFinanceFormats()
  const orders = useOpenSalesOrdersForPacking().data ?? []
  const [order, setOrder] = useState<string | null>(null)
  const [vendor, setVendor] = useState<string | null>(null)
  const [notes, setNotes] = useState('')
  const [typed, setTyped] = useState<Record<string, { quantity?: string; cost?: string }>>({})
  const query = useSalesOrderLinesForPacking(order)
  const change = (id: string, changes: { quantity?: string; cost?: string }) =>
    setTyped((before) => ({ ...before, [id]: { ...before[id], ...changes } }))
  const create = async () => {
    if (!order) return { order: 'Choose the order that it is for.' }
    if (!vendor) return { vendor: 'Choose who sends the goods.' }
    await changeFulfilment(
      () =>
        callDatabase('ledgra_create_drop_shipment', {
          p_company_id: companyId!,
          p_shipment: { sales_order_id: order, vendor_id: vendor, notes: notes.trim() || null },
          p_lines: (query.data ?? []).map(({ id }) => ({
            line_id: id,
            quantity: toNumber(typed[id]?.quantity),
            unit_cost: toNumber(typed[id]?.cost),
          })),
        }),
      'Drop-shipment + vendor PO created',
    )
    void refreshTables(['ledgra_drop_shipments'])
    return {}
  }
  return (
    <FormDialog
      title="New drop-shipment"
      submitLabel="Order from vendor"
      size="lg"
      onSubmit={create}
      onClose={onClose}
    >
      <Field label="Sales order" name="order">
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
      <Field label="Vendor" name="vendor">
        <ContactPicker
          kind="vendor"
          value={vendor}
          onValueChange={(contact) => setVendor(contact?.id ?? null)}
        />
      </Field>
      {order && (
        <div className="col-span-full">
          <QueryView
            query={query}
            failure="The order's lines could not be loaded."
            empty={<p className="text-muted-foreground">Nothing on this order is left to send.</p>}
          >
            {(lines) => (
              <table className="w-full [&_td]:h-11 [&_td]:px-2 [&_th]:h-9 [&_th]:px-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
                <thead>
                  <tr className="border-b text-left">
                    <th>Item</th>
                    <th className="w-24 text-right">To send</th>
                    <th className="w-28 text-right">Quantity</th>
                    <th className="w-36 text-right">Unit cost</th>
                  </tr>
                </thead>
                <tbody className="divide-y">
                  {lines.map(({ id, description, item, remaining }) => {
                    const name = description || item?.name || 'Line'
                    return (
                      <tr key={id}>
                        <td>{name}</td>
                        <td className="text-right tabular-nums">{figure(remaining)}</td>
                        <td>
                          <NumericInput
                            aria-label={`Quantity of ${name}`}
                            step="any"
                            className="[&_input]:text-right"
                            value={typed[id]?.quantity ?? ''}
                            onChange={(quantity) => change(id, { quantity })}
                          />
                        </td>
                        <td>
                          <NumericInput
                            aria-label={`Unit cost of ${name}`}
                            step="0.01"
                            prefix={currency}
                            className="[&_input]:text-right"
                            value={typed[id]?.cost ?? ''}
                            onChange={(cost) => change(id, { cost })}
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
      <Field label="Notes" optional className="col-span-full">
        <Input value={notes} onValueChange={setNotes} />
      </Field>
    </FormDialog>
  )
}
