import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { readWarrantForm, type WarrantForm } from '#lib/equity/warrants.ts'
import { freeNotesOf, withFreeNotes } from '#lib/notes/blocks.ts'
import { numberText } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { useFields } from '../parts/useFields.ts'
import { addedBefore } from '../records/addedBefore.ts'
import { useRounds } from '../records/rounds.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'
import { type Warrant, warrantRecords } from '../records/warrants.ts'
import { exerciseTypes, warrantStatuses } from './warrantStatuses.ts'

const formOf = (warrant?: Warrant): WarrantForm => ({
  holder_name: warrant?.holder_name ?? '',
  holder_email: warrant?.holder_email ?? '',
  holder_shareholder_id: warrant?.holder_shareholder_id ?? null,
  share_class_id: warrant?.share_class_id ?? null,
  linked_round_id: warrant?.linked_round_id ?? null,
  shares: warrant ? String(warrant.shares) : '',
  strike_price: warrant ? String(warrant.strike_price) : '',
  issue_date: warrant?.issue_date ?? localToday(),
  expiration_date: warrant?.expiration_date ?? '',
  exercise_type: warrant?.exercise_type ?? 'cash',
  status: warrant?.status ?? 'outstanding',
  shares_exercised: warrant ? String(warrant.shares_exercised) : '',
  warrant_coverage_percent: numberText(warrant?.warrant_coverage_percent),
  notes: freeNotesOf(warrant?.notes),
})

const none = { value: '', label: 'None' }
const named = (rows: { id: string; name: string }[]) => [
  none,
  ...rows.map(({ id, name }) => ({ value: id, label: name })),
]

/** Adds a warrant, or changes the one given. What was typed stays until it is saved. */
export function WarrantDialog({ warrant, onClose }: { warrant?: Warrant; onClose: () => void }) {
  const { companyId } = useEquity()
  const { shareClasses } = useShareClasses(companyId)
  const { shareholders } = useShareholders(companyId)
  const { rounds } = useRounds(companyId)
  const [id] = useState(() => crypto.randomUUID())
  const [form, set] = useFields(() => formOf(warrant))

  const save = async () => {
    const { values, problem } = readWarrantForm(form, new Date().toISOString(), warrant)
    if (!values) throw new Error(problem)
    const notes = withFreeNotes(warrant?.notes, values.notes)
    const known = warrant ?? (await addedBefore('sharewick_warrants', id))
    const row = { company_id: companyId, ...values, notes }
    await warrantRecords.save(known, known ? row : { ...row, id })
  }

  return (
    <FormDialog
      title={warrant ? 'Edit warrant' : 'Add warrant'}
      submitLabel={warrant ? 'Save' : 'Add warrant'}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Holder" name="holder_name">
        <Input
          required
          value={form.holder_name}
          onValueChange={(holder_name) => set({ holder_name })}
        />
      </Field>
      <Field label="E-mail" name="holder_email" optional>
        <Input
          type="email"
          value={form.holder_email}
          onValueChange={(holder_email) => set({ holder_email })}
        />
      </Field>
      <Field label="Shares" name="shares">
        <NumericInput required value={form.shares} onChange={(shares) => set({ shares })} />
      </Field>
      <Field label="Strike price" name="strike_price">
        <MoneyInput
          perShare
          required
          value={form.strike_price}
          onChange={(strike_price) => set({ strike_price })}
        />
      </Field>
      <Field label="Issue date" name="issue_date">
        <DatePicker
          required
          value={form.issue_date}
          onValueChange={(day) => set({ issue_date: day ?? localToday() })}
        />
      </Field>
      <Field label="Expires" name="expiration_date" optional>
        <DatePicker
          value={form.expiration_date || null}
          onValueChange={(day) => set({ expiration_date: day ?? '' })}
        />
      </Field>
      <Field label="Share class" name="share_class_id">
        <Select
          options={named(shareClasses)}
          value={form.share_class_id ?? ''}
          onValueChange={(id) => set({ share_class_id: id || null })}
        />
      </Field>
      <Field label="Exercise" name="exercise_type">
        <Select
          options={exerciseTypes}
          value={form.exercise_type}
          onValueChange={(exercise_type) => set({ exercise_type })}
        />
      </Field>
      <Field
        label="Shareholder"
        name="holder_shareholder_id"
        help="Whose holding an exercise adds to."
        className="col-span-2"
      >
        <Combobox
          options={[
            { value: '', text: 'None' },
            ...shareholders.map(({ id, name }) => ({ value: id, text: name })),
          ]}
          value={form.holder_shareholder_id ?? ''}
          onValueChange={(id) => set({ holder_shareholder_id: id || null })}
        />
      </Field>
      <Field label="Round" name="linked_round_id">
        <Select
          options={named(rounds)}
          value={form.linked_round_id ?? ''}
          onValueChange={(id) => set({ linked_round_id: id || null })}
        />
      </Field>
      <Field
        label="Coverage"
        name="warrant_coverage_percent"
        optional
        help="The part of an investment that the warrant was given for."
      >
        <NumericInput
          step="any"
          suffix="%"
          value={form.warrant_coverage_percent}
          onChange={(warrant_coverage_percent) => set({ warrant_coverage_percent })}
        />
      </Field>
      <Field
        label="Exercised shares"
        name="shares_exercised"
        optional
        help="For the record only. “Record exercise” also issues the shares."
      >
        <NumericInput
          value={form.shares_exercised}
          onChange={(shares_exercised) => set({ shares_exercised })}
        />
      </Field>
      <Field
        label="Status"
        name="status"
        help="Follows the exercised shares unless expired or cancelled."
      >
        <Select
          options={optionsOf(warrantStatuses)}
          value={form.status}
          onValueChange={(status) => set({ status })}
        />
      </Field>
      <Field label="Notes" name="notes" optional className="col-span-2">
        <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
      </Field>
    </FormDialog>
  )
}
