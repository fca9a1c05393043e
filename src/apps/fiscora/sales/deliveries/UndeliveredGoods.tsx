import { useQuery } from '@tanstack/react-query'
import { Truck } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useWarehouses, WarehousePicker } from '../../stock/kit/pickers.tsx'
import { deliverInvoice, undeliveredGoods } from './deliveryNotes.ts'

/** Says which goods an invoice hasn't taken out of stock, and does it. */
export function UndeliveredGoods({ invoiceId }: { invoiceId: string }) {
  const { figure } = useFinanceFormats()
  const canPost = useMay('sales.post')
  const { active, usual } = useWarehouses()
  const [chosen, setWarehouse] = useState<string>()
  const goods = useQuery(undeliveredGoods(invoiceId)).data ?? []
  const full = goods.find(({ warehouse_id }) => warehouse_id)?.warehouse_id
  const warehouse = chosen ?? full ?? usual
  if (goods.length === 0) return null
  const shown = goods
    .slice(0, 3)
    .map(({ quantity, description }) => `${figure(quantity)} × ${description}`)
  if (goods.length > 3) shown.push(`${goods.length - 3} more`)
  return (
    <Notice
      className="shrink-0"
      title="These goods are still in stock"
      actions={
        canPost && (
          <>
            {active.length > 1 && (
              <div className="w-44">
                <WarehousePicker
                  aria-label="Leaves from"
                  value={warehouse}
                  onValueChange={setWarehouse}
                />
              </div>
            )}
            <CommandButton
              size="sm"
              command={{
                id: 'invoice.deliver',
                label: 'Deliver',
                icon: Truck,
                run: () => deliverInvoice(invoiceId, warehouse),
              }}
            />
          </>
        )
      }
    >
      {shown.join(', ')}
    </Notice>
  )
}
