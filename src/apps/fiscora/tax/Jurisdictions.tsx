import { Landmark } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Input } from '#core/ui/Input.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { tellWhenUsed } from '../kit/tellWhenUsed.ts'
import { jurisdictions } from './jurisdictions.ts'

const register = defineRegister<Row<'ledgra_tax_jurisdictions'>>({
  id: 'jurisdiction',
  noun: 'jurisdiction',
  icon: Landmark,
  hint: 'The tax schemes that the company is registered for.',
  records: { ...jurisdictions, remove: tellWhenUsed(jurisdictions.remove) },
  removal: 'Its rules go with it.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'country',
      label: 'Country (ISO)',
      required: true,
      initial: 'US',
      width: 120,
      check: (country) => (/^[A-Z]{2}$/.test(country) ? undefined : 'Two letters, as in US or GB.'),
      input: ({ value, onChange }) => (
        <Input
          required
          maxLength={2}
          value={value}
          onValueChange={(country) => onChange(country.toUpperCase())}
        />
      ),
    },
    { key: 'state', label: 'State / region', width: 160 },
    {
      key: 'scheme',
      label: 'Scheme',
      kind: 'choice',
      initial: 'vat',
      choices: [
        { value: 'vat', label: 'VAT' },
        { value: 'gst', label: 'GST' },
        { value: 'sales_tax', label: 'Sales tax' },
        { value: 'other', label: 'Other' },
      ],
    },
    {
      key: 'registration_number',
      label: 'Registration #',
      width: 180,
      help: 'e.g. GB123456789',
    },
  ],
})

export default function Jurisdictions() {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('accounting.edit')
  return <RegisterView register={register} scopeId={companyId ?? undefined} canEdit={canEdit} />
}
