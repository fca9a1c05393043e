import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Day } from '#lib/day.ts'
import { isPool, poolSize } from '#lib/equity/fullyDiluted.ts'
import { CompanyEnrichment } from '../../intake/extraction/CompanyEnrichment.tsx'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { companyRecords, type EquityCompany } from '../../records/companies.ts'
import { useShareClasses } from '../../records/shareClasses.ts'
import { useEquity } from '../EquityProvider.tsx'
import { JurisdictionSelect } from './JurisdictionSelect.tsx'

interface Details {
  name: string
  jurisdiction: string
  incorporation_date: Day | null
  authorized_shares: string
  option_pool_authorized: string
  par_value: string
  description: string
}

const detailsOf = (company: EquityCompany): Details => ({
  name: company.name,
  jurisdiction: company.jurisdiction ?? '',
  incorporation_date: company.incorporation_date,
  authorized_shares: String(company.authorized_shares),
  option_pool_authorized: String(company.option_pool_authorized),
  par_value: company.par_value === null ? '' : String(company.par_value),
  description: company.description ?? '',
})

/** The company's own facts. Only what was changed is saved, so that others' changes stay. */
export default function CompanyDetails() {
  const { company, canEdit, restriction } = useEquity()
  const {
    values: details,
    changed,
    edit,
    discard,
    settle,
  } = useEdits('company-profile', detailsOf(company))

  // Once a share class stands for the pool, it alone says how large the pool is.
  const { shareClasses } = useShareClasses(company.id)
  const pools = shareClasses.filter(isPool)
  const poolNames = pools.map(({ name }) => name).join(' and ')

  const save = async () => {
    const name = details.name.trim()
    if (!name) return { name: 'Every company has a name.' }
    const values = {
      name,
      jurisdiction: details.jurisdiction.trim() || null,
      incorporation_date: details.incorporation_date,
      authorized_shares: Number(details.authorized_shares),
      option_pool_authorized: Number(details.option_pool_authorized),
      par_value: details.par_value === '' ? null : Number(details.par_value),
      description: details.description.trim() || null,
    }
    const changes = Object.fromEntries(changed.map((key) => [key, values[key]]))
    await companyRecords.update({ id: company.id, ...changes })
    await settle('sharewick_companies')
  }

  return (
    <Form aria-label="Company details" onSubmit={save} className="max-w-xl">
      {canEdit && (
        <CompanyEnrichment
          form={{ ...details, incorporation_date: details.incorporation_date ?? '' }}
          onApply={edit}
        />
      )}
      <Field label="Company name" name="name" disabled={!canEdit}>
        <Input value={details.name} onValueChange={(name) => edit({ name })} />
      </Field>
      <div className="grid grid-cols-2 gap-4">
        <Field label="Jurisdiction" disabled={!canEdit}>
          <JurisdictionSelect
            value={details.jurisdiction}
            onChange={(jurisdiction) => edit({ jurisdiction })}
            disabled={!canEdit}
          />
        </Field>
        <Field label="Incorporated on" disabled={!canEdit}>
          <DatePicker
            value={details.incorporation_date}
            onValueChange={(incorporation_date) => edit({ incorporation_date })}
            disabled={!canEdit}
          />
        </Field>
        <Field label="Authorized shares" disabled={!canEdit}>
          <NumericInput
            value={details.authorized_shares}
            onChange={(authorized_shares) => edit({ authorized_shares })}
          />
        </Field>
        {/* Employees can't read the share classes, which may have replaced the company's own figure. */}
        {restriction === 'employee' ? null : pools.length > 0 ? (
          <Field label="Option pool" help={`Set in the share class ${poolNames}.`} disabled>
            <NumericInput value={String(poolSize(shareClasses, 0))} onChange={() => {}} />
          </Field>
        ) : (
          <Field label="Option pool" help="Shares set aside for the team." disabled={!canEdit}>
            <NumericInput
              value={details.option_pool_authorized}
              onChange={(option_pool_authorized) => edit({ option_pool_authorized })}
            />
          </Field>
        )}
        <Field label="Par value" optional disabled={!canEdit}>
          <MoneyInput
            perShare
            value={details.par_value}
            onChange={(par_value) => edit({ par_value })}
          />
        </Field>
      </div>
      <Field label="Description" optional disabled={!canEdit}>
        <Textarea
          value={details.description}
          onChange={(event) => edit({ description: event.target.value })}
        />
      </Field>
      {canEdit && (
        <div className="flex gap-2">
          <Button type="submit" disabled={changed.length === 0}>
            Save changes
          </Button>
          {changed.length > 0 && (
            <Button variant="ghost" onClick={discard}>
              Discard
            </Button>
          )}
        </div>
      )}
    </Form>
  )
}
