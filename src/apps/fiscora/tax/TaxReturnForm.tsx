import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { previousMonth } from '#lib/ledger/previousMonth.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { jurisdictions } from './jurisdictions.ts'
import { computeTaxReturn, returnTypes } from './taxReturns.ts'

const types = Object.entries(returnTypes).map(([value, label]) => ({ value, label }))

export function TaxReturnForm({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { rows: places } = jurisdictions.useList(companyId)
  const [type, setType] = useState('vat100')
  const [place, setPlace] = useState<string>()
  const [period, setPeriod] = useState<{ period_start: Day | null; period_end: Day | null }>(() =>
    previousMonth(localToday()),
  )
  const submit = async () => {
    const { period_start, period_end } = period
    if (!period_start) return { period_start: 'Choose a date.' }
    if (!period_end) return { period_end: 'Choose a date.' }
    if (period_end < period_start) return { period_end: 'The period ends before it starts.' }
    await computeTaxReturn(companyId, {
      return_type: type,
      period_start,
      period_end,
      jurisdiction_id: place ?? places[0]?.id ?? null,
    })
  }
  return (
    <FormDialog title="New tax return" submitLabel="Generate" onSubmit={submit} onClose={onClose}>
      <Field label="Return type" className={places.length > 0 ? undefined : 'col-span-2'}>
        <Select value={type} options={types} onValueChange={setType} />
      </Field>
      {places.length > 0 && (
        <Field label="Jurisdiction">
          <Select
            value={place ?? places[0]!.id}
            options={[
              { value: '', label: '— Auto —' },
              ...places.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onValueChange={setPlace}
          />
        </Field>
      )}
      <Field label="Period start" name="period_start">
        <DatePicker
          value={period.period_start}
          onValueChange={(period_start) => setPeriod((now) => ({ ...now, period_start }))}
        />
      </Field>
      <Field label="Period end" name="period_end">
        <DatePicker
          value={period.period_end}
          onValueChange={(period_end) => setPeriod((now) => ({ ...now, period_end }))}
        />
      </Field>
      <Notice className="col-span-2">
        Totals are computed from posted invoices (sent / paid / partial / overdue) issued within the
        period. Tax on purchases and corrections come from the books.
        {places.length > 0 && ' All of them count, whichever jurisdiction you choose.'}
      </Notice>
    </FormDialog>
  )
}
