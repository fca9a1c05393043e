import { useQuery } from '@tanstack/react-query'
import { PackageCheck } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { makeDeliveryNote, undeliveredGoods } from './deliveryNotes.ts'

/** Says what an invoice doesn't deliver by itself, and offers the delivery note that does. */
export function UndeliveredGoods({ invoiceId }: { invoiceId: string }) {
  const { figure } = useFinanceFormats()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const goods = useQuery(undeliveredGoods(invoiceId)).data ?? []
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
        canEdit && (
          <CommandButton
            size="sm"
            command={{
              id: 'invoice.deliver',
              label: 'Create delivery note',
              icon: PackageCheck,
              run: async () =>
                open(`delivery-notes/${(await makeDeliveryNote('invoice', invoiceId)).id}`),
            }}
          />
        )
      }
    >
      {shown.join(', ')}
    </Notice>
  )
}
