import { Star, Warehouse } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { tellWhenUsed } from '../../kit/tellWhenUsed.ts'
import { warehouses } from '../../trade/choices.ts'

type FinanceWarehouse = Row<'ledgra_warehouses'>

const register = defineRegister<FinanceWarehouse>({
  id: 'warehouse',
  noun: 'warehouse',
  icon: Warehouse,
  hint: 'The places where you keep stock: a store room, a shop, a van.',
  records: { ...warehouses, remove: tellWhenUsed(warehouses.remove) },
  removal: 'Only a warehouse that never held anything can go. Deactivate the others.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'code', label: 'Code', width: 140 },
    {
      key: 'is_default',
      label: 'Usual warehouse',
      kind: 'flag',
      form: false,
      width: 150,
      cell: ({ is_default }) => (is_default ? 'Yes' : '—'),
    },
    {
      key: 'is_active',
      label: 'Offered for new documents',
      kind: 'flag',
      initial: true,
      list: false,
    },
  ],
  statuses: {
    column: 'is_active',
    values: {
      true: { label: 'Active', tone: 'success' },
      false: { label: 'Inactive', tone: 'neutral' },
    },
  },
  actions: ({ id, is_default, is_active }) => [
    {
      id: `warehouse.usual.${id}`,
      label: 'Make it the usual one',
      icon: Star,
      available: !is_default && is_active,
      run: () =>
        write({
          run: () => callDatabase('ledgra_set_default_warehouse', { p_id: id }),
          changes: ['ledgra_warehouses'],
          success: 'Warehouse saved',
        }),
    },
  ],
})

export default function WarehousesPage() {
  const { companyId } = useCompanyContext()
  const canEdit = [useMay('purchases.edit'), useMay('sales.edit')].some(Boolean)
  return <RegisterView register={register} scopeId={companyId ?? undefined} canEdit={canEdit} />
}
