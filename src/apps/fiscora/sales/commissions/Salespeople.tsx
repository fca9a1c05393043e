import { Users } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { commissionPlans, salespersons } from './commissions.ts'

export default function Salespeople() {
  const { companyId } = useCompanyContext()
  const { rows: plans } = commissionPlans.useList(companyId)
  const register = useMemo(
    () =>
      defineRegister({
        id: 'salesperson',
        noun: 'salesperson',
        plural: 'salespeople',
        icon: Users,
        hint: 'Who sells, and by which plan they are paid for it. You name them on an invoice.',
        records: salespersons,
        fields: [
          { key: 'name', label: 'Name', required: true },
          { key: 'email', label: 'E-mail', kind: 'email' },
          {
            key: 'commission_plan_id',
            label: 'Commission plan',
            kind: 'choice',
            choices: plans.map(({ id, name, rate }) => ({
              value: id,
              label: `${name} (${rate}%)`,
            })),
          },
          { key: 'is_active', label: 'Active', kind: 'flag', initial: true, width: 100 },
        ],
      }),
    [plans],
  )
  return (
    <RegisterView
      register={register}
      scopeId={companyId ?? undefined}
      canEdit={useMay('sales.post')}
    />
  )
}
