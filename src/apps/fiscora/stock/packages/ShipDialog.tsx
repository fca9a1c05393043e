import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import type { FormErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { formErrors } from '#lib/fieldIssues.ts'
import { typedNumber } from '#lib/number.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useWarehouses, WarehousePicker } from '../kit/pickers.tsx'
import { advancePackage, type Package } from './packages.ts'
import { validateShipment } from './shipmentRules.ts'

interface ShipDialogProps {
  parcel: Package
  onClose: () => void
}

/** Sends a package off: with a carrier and its tracking, or handed over without one. */
export function ShipDialog({ parcel, onClose }: ShipDialogProps) {
  const { currency } = useFinanceFormats()
  const [form, setForm] = useState({ carrier: '', service: '', number: '', link: '', cost: '' })
  const set = (key: keyof typeof form) => (value: string) =>
    setForm((before) => ({ ...before, [key]: value }))
  const { active, usual } = useWarehouses()
  const [chosen, setWarehouse] = useState<string>()
  const warehouse = chosen ?? usual
  const [date, setDate] = useState<Day | null>(localToday())
  const isTracked = Object.values(form).some((value) => value.trim())
  const ship = async (): Promise<FormErrors | undefined> => {
    const leaves = { warehouse_id: warehouse, ship_date: date }
    if (!isTracked) {
      await advancePackage(parcel.id, 'shipped', leaves)
      return
    }
    const cost = typedNumber(form.cost)
    const shipment = {
      carrier: form.carrier.trim(),
      service_level: form.service.trim() || null,
      tracking_number: form.number.trim() || null,
      tracking_url: form.link.trim() || null,
      cost,
      currency: cost === null ? null : currency,
    }
    const issues = validateShipment(parcel.company_id, parcel.id, shipment)
    if (issues.length > 0) {
      return formErrors(issues)
    }
    await advancePackage(parcel.id, 'shipped', { ...shipment, ...leaves })
  }
  return (
    <FormDialog
      title={`Ship ${parcel.package_number}`}
      description="The goods leave the stock with a delivery note. Without a carrier, you hand them over yourself."
      submitLabel="Ship"
      canSubmit={date !== null}
      onSubmit={ship}
      onClose={onClose}
    >
      {active.length > 1 && (
        <Field label="Leaves from">
          <WarehousePicker value={warehouse} onValueChange={setWarehouse} />
        </Field>
      )}
      <Field label="Left on">
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="Carrier" name="carrier" optional>
        <Input value={form.carrier} onValueChange={set('carrier')} />
      </Field>
      <Field label="Service" optional>
        <Input value={form.service} placeholder="Express" onValueChange={set('service')} />
      </Field>
      <Field label="Tracking number" name="tracking_number" optional>
        <Input value={form.number} onValueChange={set('number')} />
      </Field>
      <Field label="Tracking link" name="tracking_url" optional>
        <Input value={form.link} placeholder="https://" onValueChange={set('link')} />
      </Field>
      <Field label="Cost" name="cost" optional>
        <NumericInput
          value={form.cost}
          currency={currency}
          prefix={currency}
          onChange={set('cost')}
        />
      </Field>
    </FormDialog>
  )
}
