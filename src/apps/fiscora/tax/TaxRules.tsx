import { Percent } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { FinanceEmptyState } from '../kit/states.tsx'
import { jurisdictions, taxRules } from './jurisdictions.ts'

const rulesRegister = (places: readonly Row<'ledgra_tax_jurisdictions'>[]) =>
  defineRegister<Row<'ledgra_tax_rules'>>({
    id: 'tax-rule',
    noun: 'rule',
    icon: Percent,
    hint: 'What each jurisdiction charges, by class of product.',
    records: taxRules,
    fields: [
      { key: 'name', label: 'Rule name', required: true, help: 'e.g. Standard 20%' },
      {
        key: 'jurisdiction_id',
        label: 'Jurisdiction',
        kind: 'choice',
        initial: places[0]?.id,
        choices: places.map(({ id, name }) => ({ value: id, label: name })),
        width: 200,
      },
      {
        key: 'rate',
        label: 'Rate (%)',
        kind: 'money',
        initial: '20',
        cell: ({ rate }) => `${rate}%`,
      },
      {
        key: 'product_class',
        label: 'Product class',
        kind: 'choice',
        initial: 'standard',
        choices: [
          { value: 'standard', label: 'Standard' },
          { value: 'reduced', label: 'Reduced' },
          { value: 'zero', label: 'Zero' },
          { value: 'exempt', label: 'Exempt' },
        ],
      },
    ],
  })

export default function TaxRules() {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('accounting.edit')
  const { rows, query } = jurisdictions.useList(companyId)
  const register = useMemo(() => rulesRegister(rows), [rows])
  if (query.data?.length === 0) {
    return (
      <FinanceEmptyState
        icon={Percent}
        title="Add a jurisdiction first"
        description="Each rule belongs to one."
      />
    )
  }
  return <RegisterView register={register} scopeId={companyId ?? undefined} canEdit={canEdit} />
}
