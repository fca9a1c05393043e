import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { changeDocuments } from '../../trade/documents.ts'

export interface EarlierBill {
  id: string
  bill_number: string
  issue_date: Day
  currency: string
  total: number
}

interface EarlierBillDialogProps {
  orderId: string
  /** Posted ones of the same vendor for the same goods, which name no order. */
  bills: readonly EarlierBill[]
  onCreate: () => Promise<unknown>
  onClose: () => void
}

/** Asks whether an order's bill is in the books already, before a second one is written. */
export function EarlierBillDialog({ orderId, bills, onCreate, onClose }: EarlierBillDialogProps) {
  const { day, money } = useFinanceFormats()
  const [chosen, setChosen] = useState(bills[0]?.id ?? '')
  return (
    <FormDialog
      title="Is this order billed already?"
      description="The vendor has charged for the same goods before. Tied to this order, the bill isn’t paid twice, and its cost moves to the goods."
      submitLabel={chosen ? 'Tie this bill to the order' : 'Create a new bill'}
      size="sm"
      onSubmit={async () => {
        if (chosen)
          await changeDocuments(
            () => callDatabase('ledgra_tie_bill', { p_bill_id: chosen, p_po_id: orderId }),
            'Tied to the order',
          )
        else await onCreate()
      }}
      onClose={onClose}
    >
      <Field label="Bill">
        <Select
          value={chosen}
          options={[
            ...bills.map(({ id, bill_number, issue_date, total, currency }) => ({
              value: id,
              label: `${bill_number} · ${money(total, currency)}`,
              detail: day(issue_date),
            })),
            { value: '', label: 'None of them' },
          ]}
          onValueChange={setChosen}
        />
      </Field>
    </FormDialog>
  )
}
