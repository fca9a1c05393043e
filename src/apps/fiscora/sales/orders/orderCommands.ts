import { Ban, Check, FileOutput, FileText } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import type { useConfirm } from '../../kit/useConfirm.ts'
import { type DocumentRow, makeNextDocument, moveDocument } from '../../trade/documents.ts'
import { makeDeliveryNote } from '../deliveries/deliveryNotes.ts'

interface Options {
  canEdit: boolean
  confirm: ReturnType<typeof useConfirm>
  /** Opens any place of the app. */
  open: (place: string) => void
}

/** What can be done with an order where it stands, the likeliest last. */
export function orderCommands(
  order: DocumentRow<'sales_order'>,
  { canEdit, confirm, open }: Options,
): Command[] {
  const { id, order_number: number, status, converted_invoice_id } = order
  const isOpen = !['draft', 'cancelled', 'closed'].includes(status)
  const all: (Command | false)[] = [
    status === 'draft' && {
      id: `order.cancel.${id}`,
      label: 'Cancel order',
      icon: Ban,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Cancel ${number}?`,
          description: 'A cancelled order is neither delivered nor invoiced.',
          confirmLabel: 'Cancel order',
          cancelLabel: 'Keep it',
        })
        if (agreed) {
          await moveDocument('sales_order', id, 'cancelled', { success: 'Sales order cancelled' })
        }
      },
    },
    ['draft', 'open'].includes(status) && {
      id: `order.confirm.${id}`,
      label: 'Confirm',
      icon: Check,
      run: () => moveDocument('sales_order', id, 'confirmed', { success: 'Sales order confirmed' }),
    },
    // An order can be billed before all of it has left.
    !['draft', 'cancelled', 'shipped'].includes(status) && {
      id: `order.deliver.${id}`,
      label: 'Create delivery note',
      icon: FileOutput,
      run: async () => open(`delivery-notes/${(await makeDeliveryNote(id)).id}`),
    },
    isOpen &&
      !converted_invoice_id && {
        id: `order.invoice.${id}`,
        label: 'Convert to invoice',
        icon: FileText,
        run: async () => {
          const invoice = await makeNextDocument('sales_order', id, 'invoice', 'Invoice created')
          open(`invoices/${invoice.id}`)
        },
      },
  ]
  return canEdit ? all.filter((command) => command !== false) : []
}
