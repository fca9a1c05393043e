import { Percent } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { commissionPlans } from './commissions.ts'

const register = defineRegister({
  id: 'commission-plan',
  noun: 'plan',
  icon: Percent,
  hint: 'How much of a paid invoice its salesperson gets.',
  records: commissionPlans,
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'rate',
      label: 'Percent',
      kind: 'number',
      required: true,
      help: 'Of what an invoice is worth without tax.',
      width: 110,
      check: (value) =>
        Number(value) >= 0 && Number(value) <= 100 ? undefined : 'Enter 0 to 100 percent.',
    },
    { key: 'is_active', label: 'Active', kind: 'flag', initial: true, width: 100 },
  ],
})

export default function CommissionPlans() {
  const { companyId } = useCompanyContext()
  return (
    <RegisterView
      register={register}
      scopeId={companyId ?? undefined}
      canEdit={useMay('sales.post')}
    />
  )
}
