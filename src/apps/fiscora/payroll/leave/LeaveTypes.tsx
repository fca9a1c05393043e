import { CalendarHeart } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { leaveTypes } from './leave.ts'

const register = defineRegister({
  id: 'leave-type',
  noun: 'leave type',
  icon: CalendarHeart,
  hint: 'Vacation, sick leave, parental leave: what people can be away for.',
  records: leaveTypes,
  removal: 'Leave of this type has to go first.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'days_per_year',
      label: 'Days a year',
      kind: 'number',
      help: 'Calendar days. Empty where there is no limit.',
      width: 130,
    },
    {
      key: 'is_paid',
      label: 'Paid',
      kind: 'flag',
      initial: true,
      help: 'Leave without pay is taken off the next pay run.',
      width: 100,
    },
  ],
})

export default function LeaveTypes() {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('payroll.edit')
  return <RegisterView register={register} scopeId={companyId ?? undefined} canEdit={canEdit} />
}
