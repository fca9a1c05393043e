import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { addMonths, type Day } from '#lib/day.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFields } from '../parts/useFields.ts'
import { useBoardSeats } from '../records/boardSeats.ts'
import { boardRoles, committees } from './boardRoles.ts'

const empty = {
  director_name: '',
  role: 'director',
  appointed_by: '',
  email: '',
  is_independent: false,
  committee: '',
  appointed_date: null as Day | null,
  term_end_date: null as Day | null,
}

export function DirectorDialog({ onClose }: { onClose: () => void }) {
  const { companyId, settings } = useEquity()
  const { addSeat } = useBoardSeats(companyId)
  const [form, set] = useFields(empty)

  const save = async () => {
    if (!form.director_name.trim()) return { director_name: 'Enter a name.' }
    const { appointed_by, email, committee, ...rest } = form
    await addSeat({
      ...rest,
      company_id: companyId,
      appointed_by: appointed_by || null,
      email: email || null,
      committee: committee || null,
    })
  }

  return (
    <FormDialog title="Add director" onSubmit={save} onClose={onClose}>
      <Field label="Name" name="director_name">
        <Input
          required
          value={form.director_name}
          onValueChange={(director_name) => set({ director_name })}
        />
      </Field>
      <Field label="Role" name="role">
        <Select options={boardRoles} value={form.role} onValueChange={(role) => set({ role })} />
      </Field>
      <Field
        label="Appointed by"
        name="appointed_by"
        optional
        help="Whose interests the seat stands for."
      >
        <Input value={form.appointed_by} onValueChange={(appointed_by) => set({ appointed_by })} />
      </Field>
      <Field label="E-mail" name="email" optional>
        <Input type="email" value={form.email} onValueChange={(email) => set({ email })} />
      </Field>
      <Field label="Since" name="appointed_date" optional>
        <DatePicker
          value={form.appointed_date}
          onValueChange={(appointed_date) =>
            set({
              appointed_date,
              // The usual term, unless another end was entered.
              ...(appointed_date &&
                !form.term_end_date && {
                  term_end_date: addMonths(appointed_date, 12 * settings.board.defaultTermYears),
                }),
            })
          }
        />
      </Field>
      <Field label="Term ends" name="term_end_date" optional>
        <DatePicker
          value={form.term_end_date}
          onValueChange={(term_end_date) => set({ term_end_date })}
        />
      </Field>
      <Field label="Committee" name="committee">
        <Select
          options={[
            { value: '', label: 'None' },
            ...committees.map((name) => ({ value: name, label: name })),
          ]}
          value={form.committee}
          onValueChange={(committee) => set({ committee })}
        />
      </Field>
      <Field
        label="Independent"
        name="is_independent"
        help="No tie to the company or its investors."
      >
        <Switch
          checked={form.is_independent}
          onCheckedChange={(is_independent) => set({ is_independent })}
        />
      </Field>
    </FormDialog>
  )
}
