/*
 * Edits one person on the payroll, or adds a new one. The form keeps two separate states: who
 * holds the person and their pay, details holds where they are taxed and what is needed to pay
 * them there. The country steers the rest of the form: it falls back to the company's home
 * country, gives the currency shown beside the amounts and decides which detail fields appear. On
 * submit, save tidies and checks the details, then goes one of three ways: the details alone for
 * someone from HR, an update for someone known, or an insert for someone new.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { payFrequencies, payrollCountries, payrollCountryCodes } from '#lib/payroll/countries.ts'
import { detailsOf, isOfHr, type PayDetails, type PayrollEmployee } from '#lib/payroll/people.ts'
import { stateRates } from '#lib/payroll/stateRates.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { employees, saveHrDetails, useHomeCountry } from './employees.ts'
import { countryOf, detailFields, mistakesInDetails } from './payDetails.ts'

interface EmployeeDialogProps {
  /** Someone new without it. */
  employee?: PayrollEmployee
  /**
   * PeoplePage unmounts the dialog here, which also drops whatever was typed but not saved.
   */
  onClose: () => void
}

const employmentTypes = [
  { value: 'full_time', label: 'Full time' },
  { value: 'part_time', label: 'Part time' },
  { value: 'contractor', label: 'Contractor' },
  { value: 'intern', label: 'Intern' },
]

const frequencies = Object.entries(payFrequencies).map(([value, { label }]) => ({ value, label }))
const countries = payrollCountryCodes.map((value) => ({
  value,
  label: payrollCountries[value].name,
}))
/**
 * The choice is limited to states that have an entry in stateRates. The code serves as both the
 * stored value and the text shown.
 */
const states = Object.keys(stateRates).map((value) => ({ value, text: value }))

/**
 * Turns blank input into null, so that an emptied field is stored as missing and not as an empty
 * string: '  ' becomes null, ' Sales ' becomes 'Sales', and undefined becomes null.
 */
const text = (value: string | null | undefined) => value?.trim() || null

/** Who someone is, what they get, and where it goes. HR's part of its people is only shown. */
export function EmployeeDialog({ employee, onClose }: EmployeeDialogProps) {
  const { companyId } = useCompanyContext()
  const home = useHomeCountry()
  // Decides both which fields are shown and which way save takes. Someone new has no record to ask
  // about, so they count as not being from HR.
  const ofHr = employee !== undefined && isOfHr(employee)
  // Read from employee at the first render alone; a later change of that prop does not reach the
  // form. Salary and hourly rate are held as text while they are typed, and save turns them back
  // into numbers. Someone new starts as full time, paid monthly and active.
  const [who, setWho] = useState({
    name: employee?.name ?? '',
    email: employee?.email ?? '',
    role: employee?.role ?? '',
    department: employee?.department ?? '',
    employment_type: employee?.employment_type ?? 'full_time',
    hire_date: employee?.hire_date ?? null,
    termination_date: employee?.termination_date ?? null,
    salary: numberText(employee?.salary),
    hourly_rate: numberText(employee?.hourly_rate),
    pay_frequency: employee?.pay_frequency ?? 'monthly',
    is_active: employee?.is_active ?? true,
  })
  // Merges into the latest state rather than the rendered one, so two changes in the same event
  // both survive.
  const edit = (change: Partial<typeof who>) => setWho((now) => ({ ...now, ...change }))
  // Partial, because someone new starts with no details at all. Passing a function makes detailsOf
  // run once, not on every render.
  const [details, setDetails] = useState<Partial<PayDetails>>(() =>
    employee ? detailsOf(employee) : {},
  )
  // Fields of a country that is no longer chosen stay in this state, so switching back shows what
  // was typed there before.
  const editDetails = (change: Partial<PayDetails>) => setDetails((now) => ({ ...now, ...change }))
  // The country in effect, which may differ from details.country: with nothing chosen, the home
  // country stands in. It can still be undefined when the company has none.
  const country = countryOf({ country: details.country ?? null }, home)
  // Follows the "Taxed in" field at once. Changing the country changes the currency beside the
  // amounts but converts nothing: 3000 stays 3000.
  const currency = country && payrollCountries[country].currency

  // Returns the mistakes if there are some, before anything is written; otherwise it resolves
  // without a value once the write is done.
  const save = async () => {
    // The country in effect is spread after details, so a home country that was merely shown as
    // the default is stored as the person's own. A later change of the company's home country then
    // no longer moves them. Each value passes through text, so the check below sees null for blank
    // fields.
    const kept = Object.fromEntries(
      Object.entries({ ...details, country }).map(([key, value]) => [key, text(value)]),
    ) as unknown as PayDetails
    const mistakes = mistakesInDetails(kept)
    if (hasErrors(mistakes)) return mistakes
    // Has to come before row is built into a write: the fields in who are hidden for people from
    // HR, and their name, role and salary must not be written from here.
    if (ofHr) return saveHrDetails(employee, kept)
    // The order matters. who brings the raw form text, and the keys after it replace that text
    // with trimmed values, nulls and numbers. With who spread last, a blank e-mail would be stored
    // as '' and the salary as text.
    const row = {
      ...kept,
      ...who,
      company_id: companyId!,
      email: text(who.email),
      role: text(who.role),
      department: text(who.department),
      salary: typedNumber(who.salary),
      hourly_rate: typedNumber(who.hourly_rate),
    }
    if (employee) await employees.update({ ...row, id: employee.id })
    else await employees.add(row)
  }

  // People from HR see just the country, the state and the detail fields. The last day and the
  // "Employed here" box need an existing person, so someone new is saved with no last day and as
  // active. The country field shows the country in effect, while picking one writes to details.
  return (
    <FormDialog
      title={employee?.name ?? 'Add employee'}
      description={
        ofHr
          ? 'Name, role and salary come from Crewden and are changed there. Where the pay goes is kept here.'
          : undefined
      }
      submitLabel={employee ? 'Save' : 'Add employee'}
      onSubmit={save}
      onClose={onClose}
    >
      {!ofHr && (
        <>
          <Field label="Name">
            <Input required value={who.name} onValueChange={(name) => edit({ name })} />
          </Field>
          <Field label="E-mail" optional>
            <Input type="email" value={who.email} onValueChange={(email) => edit({ email })} />
          </Field>
          <Field label="Role" optional>
            <Input value={who.role} onValueChange={(role) => edit({ role })} />
          </Field>
          <Field label="Department" optional>
            <Input value={who.department} onValueChange={(department) => edit({ department })} />
          </Field>
          <Field label="Employment">
            <Select
              options={employmentTypes}
              value={who.employment_type}
              onValueChange={(employment_type) => edit({ employment_type })}
            />
          </Field>
          <Field label="Employed since" optional>
            <DatePicker value={who.hire_date} onValueChange={(hire_date) => edit({ hire_date })} />
          </Field>
          {employee && (
            <Field label="Last day" optional help="Their pay ends with it.">
              <DatePicker
                value={who.termination_date}
                min={who.hire_date ?? undefined}
                onValueChange={(termination_date) => edit({ termination_date })}
              />
            </Field>
          )}
          <Field label="Paid">
            <Select
              options={frequencies}
              value={who.pay_frequency}
              onValueChange={(pay_frequency) => edit({ pay_frequency })}
            />
          </Field>
          <Field label="Salary per pay period" optional>
            <NumericInput
              currency={currency}
              suffix={currency}
              value={who.salary}
              onChange={(salary) => edit({ salary })}
            />
          </Field>
          <Field label="Hourly rate" optional>
            <NumericInput
              step="0.01"
              suffix={currency}
              value={who.hourly_rate}
              onChange={(hourly_rate) => edit({ hourly_rate })}
            />
          </Field>
        </>
      )}
      <Field
        label="Taxed in"
        help={
          ofHr &&
          currency &&
          `Pay runs there are in ${currency}, and leave out whoever earns other money in Crewden.`
        }
      >
        <Select
          required
          options={countries}
          value={country ?? null}
          onValueChange={(value) => editDetails({ country: value })}
        />
      </Field>
      {country === 'US' && (
        <Field label="State" help="Where they work.">
          <Combobox
            options={states}
            value={details.state_code ?? null}
            onValueChange={(state_code) => editDetails({ state_code })}
          />
        </Field>
      )}
      {country &&
        detailFields[country].map(({ key, label, help }) => (
          <Field key={key} name={key} label={label} help={help} optional>
            <Input
              autoComplete="off"
              value={details[key] ?? ''}
              onValueChange={(value) => editDetails({ [key]: value })}
            />
          </Field>
        ))}
      {!ofHr && employee && (
        <Checkbox
          label="Employed here"
          description="Pay runs leave out everyone else."
          checked={who.is_active}
          onCheckedChange={(is_active) => edit({ is_active })}
          className="col-span-2"
        />
      )}
    </FormDialog>
  )
}
