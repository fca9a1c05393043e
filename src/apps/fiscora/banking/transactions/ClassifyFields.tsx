import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { contacts, taxRates } from '../../trade/choices.ts'
import { ContactPicker } from './ContactPicker.tsx'

/** What a line is posted to. Empty texts are none. */
export interface Classification {
  contra_account_id: string
  contact_id: string
  tax_rate_id: string
  notes: string
}

export const noClassification: Classification = {
  contra_account_id: '',
  contact_id: '',
  tax_rate_id: '',
  notes: '',
}

const none = 'none'

interface ClassifyFieldsProps {
  values: Classification
  onChange: (change: Partial<Classification>) => void
  /** Ledger accounts that can't stand on the other side, such as the bank's own. */
  without?: readonly string[]
}

export function ClassifyFields({ values, onChange, without = [] }: ClassifyFieldsProps) {
  const { companyId } = useCompanyContext()
  const chart = accounts.useList(companyId).rows
  const people = contacts.useList(companyId).rows
  const rates = taxRates.useList(companyId).rows
  return (
    <>
      <Field label="Account" name="contra_account_id">
        <AccountPicker
          aria-label="Account"
          accounts={chart.filter(({ id, is_active }) => is_active && !without.includes(id))}
          value={values.contra_account_id || null}
          onValueChange={(id) => onChange({ contra_account_id: id ?? '' })}
        />
      </Field>
      <Field label="Contact" optional>
        <ContactPicker
          aria-label="Contact"
          contacts={people}
          value={values.contact_id}
          onChange={(contact_id) => onChange({ contact_id })}
        />
      </Field>
      <Field label="Tax rate" optional>
        <Select
          aria-label="Tax rate"
          options={[
            { value: none, label: 'No tax' },
            ...rates
              .filter(({ id, is_active }) => is_active || id === values.tax_rate_id)
              .map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={values.tax_rate_id || none}
          onValueChange={(id) => onChange({ tax_rate_id: id === none ? '' : id })}
        />
      </Field>
      <Field label="Notes" optional>
        <Input
          aria-label="Notes"
          value={values.notes}
          onValueChange={(notes) => onChange({ notes })}
        />
      </Field>
    </>
  )
}
