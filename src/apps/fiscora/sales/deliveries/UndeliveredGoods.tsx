import { useQuery } from '@tanstack/react-query'
import { Truck } from 'lucide-react'
import { useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirmOn } from '../../kit/useConfirmOn.tsx'
import { useWarehouses, WarehousePicker } from '../../stock/kit/pickers.tsx'
import { countedSince, deliverInvoice, undeliveredGoods } from './deliveryNotes.ts'

interface UndeliveredGoodsProps {
  invoiceId: string
  issuedOn: Day
}

/** Says which goods an invoice hasn't taken out of stock, and does it. */
export function UndeliveredGoods({ invoiceId, issuedOn }: UndeliveredGoodsProps) {
  const { day: writeDay, figure } = useFinanceFormats()
  const confirmOn = useConfirmOn()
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
                run: async () => {
                  const today = localToday()
                  const day = await confirmOn({
                    title: 'Deliver these goods?',
                    description: 'They leave the stock, and what they cost is booked on this day.',
                    label: 'Left on',
                    day: issuedOn < today ? issuedOn : today,
                    warn: countedSince('invoice', invoiceId, writeDay),
                    confirmLabel: 'Deliver',
                    destructive: false,
                  })
                  if (day) await deliverInvoice(invoiceId, warehouse, day)
                },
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
