/*
 * Edits the rates of one payroll tax for one year and keeps them as the company's own table. The
 * table passed in fills the form's state once, when the dialog mounts; later changes to that prop
 * don't reach the fields. Amounts and percentages stay text while they are typed and become
 * numbers only in the save step. That step returns an object keyed by field name when something is
 * missing, and otherwise writes to the company's tax tables, over the record with the same id if
 * there is one.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Json } from '#lib/database.generated.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { type PayrollCountryCode, payrollCountries } from '#lib/payroll/countries.ts'
import { stateRates } from '#lib/payroll/stateRates.ts'
import { bracketsOf, type PayrollTaxTable, type TaxKind } from '#lib/payroll/taxTables.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { taxTables } from '../runs/payRuns.ts'

/**
 * Keyed by the full TaxKind union, so a kind added there without a label here fails to compile.
 * The list of tax tables takes its names from this record too.
 */
export const taxKinds: Record<TaxKind, string> = {
  federal_income: 'Income tax',
  fica_ss: 'Social Security',
  fica_medicare: 'Medicare',
  state_income: 'State income tax',
  gosi_employee: 'GOSI (employee)',
  gosi_employer: 'GOSI (employer)',
  gosi_employer_foreign: 'GOSI (foreigners)',
}
/** What each country takes off pay by a table. */
const kindsOf = {
  US: ['federal_income', 'fica_ss', 'fica_medicare', 'state_income'],
  IN: ['federal_income'],
  UK: ['federal_income'],
  SA: ['gosi_employee', 'gosi_employer', 'gosi_employer_foreign'],
} as const satisfies Partial<Record<PayrollCountryCode, readonly TaxKind[]>>
/**
 * Since kindsOf is checked with satisfies and not annotated, its literal keys survive, and this
 * type holds just the countries that have an entry there. AE has none, so it can't be picked.
 */
type TaxedCountry = keyof typeof kindsOf
/**
 * Object.keys is typed as string[], hence the cast before each key can index payrollCountries.
 */
const taxedCountries = (Object.keys(kindsOf) as TaxedCountry[]).map((value) => ({
  value,
  label: payrollCountries[value].name,
}))
const states = Object.keys(stateRates).map((value) => ({ value, text: value }))

interface TaxTableDialogProps {
  /** One of the company's own has an id; of any other, a copy is made. */
  table: PayrollTaxTable & { id?: string; source?: string | null; covers?: string }
  onClose: () => void
}

/**
 * One row of the form as text, so that an empty or half-typed number can stand in it. The percent
 * is what people read, not the stored fraction: a rate of 0.062 is "6.2" here.
 */
interface TypedBracket {
  above: string
  percent: string
}

/** The rates of one tax for one year, as brackets on a year's pay. */
export function TaxTableDialog({ table, onClose }: TaxTableDialogProps) {
  const { companyId } = useCompanyContext()
  // A table without an id matches no row, so this stays undefined and saving makes a new record
  // instead of changing one.
  const own = taxTables.useList(companyId).rows.find(({ id }) => id === table.id)
  // The cast is a precondition: the table's country must be a key of kindsOf, or the lookup that
  // builds the list of kinds below would throw.
  const [country, setCountry] = useState(table.country as TaxedCountry)
  const [kind, setKind] = useState(table.kind as TaxKind)
  const [state, setState] = useState(table.state_code ?? null)
  const [year, setYear] = useState(String(table.year))
  const [source, setSource] = useState(table.source ?? '')
  // A flat rate is turned into a single bracket from 0, so the form has one way to show rates: a
  // flat_rate of 0.05 gives above "0" and percent "5". Rounding the percent to 4 places drops
  // floating-point residue, as 0.07 * 100 is 7.000000000000001 in JavaScript.
  const [brackets, setBrackets] = useState<TypedBracket[]>(() => {
    const stored =
      typeof table.flat_rate === 'number'
        ? [{ above: 0, rate: table.flat_rate }]
        : bracketsOf(table)
    return stored.map(({ above, rate }) => ({
      above: String(roundTo(above, 2)),
      percent: String(roundTo(rate * 100, 4)),
    }))
  })
  // Works by position and on the latest state, so two edits in a row don't undo each other.
  const edit = (at: number, change: Partial<TypedBracket>) =>
    setBrackets((now) => now.map((bracket, i) => (i === at ? { ...bracket, ...change } : bracket)))
  const kinds = kindsOf[country].map((value: TaxKind) => ({ value, label: taxKinds[value] }))

  // Returns an error under "state" or "rates", the names of two fields below, and nothing is
  // written in that case. After a successful write it returns undefined.
  const save = async () => {
    if (kind === 'state_income' && !state) return { state: 'Choose the state.' }
    // A row without a rate is dropped even if its amount was typed, while a typed 0 is kept, since
    // a bracket may be free of tax. The percent goes back to a fraction: "6.2" becomes 0.062.
    const rows = brackets
      .filter(({ percent }) => percent !== '')
      .map(({ above, percent }) => ({
        above: toNumber(above),
        rate: roundTo(toNumber(percent) / 100, 8),
      }))
    if (rows.length === 0) return { rates: 'Enter at least one rate.' }
    // The set drops repeated amounts: starts of 0, 10000 and 10000 leave 2 of 3, so the table is
    // refused. Two rates from the same amount would have no clear order.
    const start = rows.map(({ above }) => above)
    if (new Set(start).size < start.length) {
      return { rates: 'Two brackets begin at the same amount.' }
    }
    // flat_rate has to be cleared, because a number there is preferred to the brackets when a
    // table is shown or opened. The state is kept in the form when another tax is chosen, so it is
    // written only for state income tax. Sorting in place is harmless, as rows was built just
    // above.
    await taxTables.save(own, {
      company_id: companyId!,
      country,
      kind,
      state_code: kind === 'state_income' ? state : null,
      year: toNumber(year),
      flat_rate: null,
      brackets: rows.sort((a, b) => a.above - b.above) as unknown as Json,
      source: source.trim() || null,
    })
  }

  return (
    <FormDialog
      title={table.id ? 'Edit tax table' : 'Add tax table'}
      description={
        table.covers
          ? `The built-in table: ${table.covers} Yours goes before it.`
          : 'Your own tables go before the built-in ones.'
      }
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Country">
        <Select
          options={taxedCountries}
          value={country}
          onValueChange={(value) => {
            setCountry(value)
            // Keeps the tax if the new country has it too. From US to UK, federal_income stays,
            // but state_income gives way to the first UK kind. The cast is needed because includes
            // on a literal tuple accepts only that tuple's own members.
            if (!(kindsOf[value] as readonly TaxKind[]).includes(kind)) setKind(kindsOf[value][0])
          }}
        />
      </Field>
      <Field label="Tax">
        <Select options={kinds} value={kind} onValueChange={setKind} />
      </Field>
      <Field
        label="Tax year"
        help={country === 'IN' || country === 'UK' ? 'The year in which it begins.' : undefined}
      >
        <NumericInput required noFormat value={year} onChange={setYear} />
      </Field>
      {kind === 'state_income' && (
        <Field label="State" name="state">
          <Combobox options={states} value={state} onValueChange={setState} />
        </Field>
      )}
      <Field label="Rates on a year’s pay" name="rates" className="col-span-2">
        <div className="grid gap-2">
          {brackets.map(({ above, percent }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: brackets have no key, and typing doesn't move them.
            <div key={i} className="flex items-center gap-2">
              <NumericInput
                aria-label={`Rate ${i + 1}`}
                className="w-32"
                step="0.01"
                suffix="%"
                value={percent}
                onChange={(text) => edit(i, { percent: text })}
              />
              <span className="text-muted-foreground">above</span>
              <NumericInput
                aria-label={`Bracket ${i + 1} begins at`}
                className="flex-1"
                currency={payrollCountries[country].currency}
                suffix={payrollCountries[country].currency}
                value={above}
                onChange={(text) => edit(i, { above: text })}
              />
              <IconButton
                icon={X}
                label="Remove bracket"
                size="icon-sm"
                disabled={brackets.length === 1}
                onClick={() => setBrackets((now) => now.filter((_, at) => at !== i))}
              />
            </div>
          ))}
          <Button
            variant="ghost"
            size="sm"
            className="justify-self-start"
            onClick={() => setBrackets((now) => [...now, { above: '', percent: '' }])}
          >
            <Plus aria-hidden /> Add bracket
          </Button>
        </div>
      </Field>
      <Field label="Source" optional className="col-span-2">
        <Input value={source} onValueChange={setSource} />
      </Field>
    </FormDialog>
  )
}
