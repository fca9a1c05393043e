import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useItems } from '../items/useItems.ts'
import { receiveTransfer, type StockTransfer, useTransferLines } from './transfers.ts'

interface ReceiveTransferDialogProps {
  transfer: StockTransfer
  onClose: () => void
}

export function ReceiveTransferDialog({ transfer, onClose }: ReceiveTransferDialogProps) {
  const query = useTransferLines(transfer.id)
  const { items } = useItems()
  const { figure, cost } = useFinanceFormats()
  const [typed, setTyped] = useState<Record<string, string>>({})
  const [date, setDate] = useState<Day | null>(transfer.transfer_date)
  const receive = async () => {
    await receiveTransfer(
      transfer.id,
      (query.data ?? []).map(({ id, quantity }) => ({
        line_id: id,
        quantity_received: typed[id] ? toNumber(typed[id]) : quantity,
      })),
      date!,
    )
  }
  return (
    <FormDialog
      title="Receive transfer"
      description="Confirm received quantities. Any shortage stays in the in-transit account so it can be cleared with an inventory adjustment."
      submitLabel="Confirm receipt"
      canSubmit={Boolean(query.data?.length && date)}
      size="lg"
      onSubmit={receive}
      onClose={onClose}
    >
      <Field label="Arrived on">
        <DatePicker value={date} onValueChange={setDate} min={transfer.transfer_date} />
      </Field>
      <div className="col-span-full">
        <QueryView query={query} failure="The transfer could not be loaded.">
          {(lines) => (
            <table className="w-full table-fixed [&_td]:h-11 [&_td]:px-2 [&_th]:h-9 [&_th]:px-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
              <thead>
                <tr className="border-b text-left">
                  <th>Item</th>
                  <th className="w-16 text-right sm:w-24">Issued</th>
                  <th className="w-28 text-right max-sm:hidden">Unit cost</th>
                  <th className="w-24 text-right sm:w-36">Receiving</th>
                </tr>
              </thead>
              <tbody className="divide-y">
                {lines.map(({ id, item_id, quantity, unit_cost }) => {
                  const name = items.find((item) => item.id === item_id)?.name ?? item_id
                  const value = typed[id] ?? String(quantity)
                  return (
                    <tr key={id}>
                      <td className="py-1">{name}</td>
                      <td className="text-right tabular-nums">{figure(quantity)}</td>
                      <td className="text-right tabular-nums max-sm:hidden">{cost(unit_cost)}</td>
                      <td>
                        <NumericInput
                          aria-label={`Receive quantity for ${name}`}
                          step="any"
                          value={value}
                          onChange={(text) => setTyped((before) => ({ ...before, [id]: text }))}
                          className={cn(
                            '[&_input]:text-right',
                            value !== '' &&
                              toNumber(value) < quantity &&
                              'rounded-md bg-warning-tint',
                          )}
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
    </FormDialog>
  )
}
