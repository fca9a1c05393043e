import { Check, ClipboardList, Copy, FileText, Send, Trash2, X } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import type { useConfirm } from '../../kit/useConfirm.ts'
import {
  type DocumentRow,
  deleteDraft,
  makeNextDocument,
  moveDocument,
} from '../../trade/documents.ts'
import { duplicateEstimate } from './estimates.ts'

interface Options {
  canEdit: boolean
  confirm: ReturnType<typeof useConfirm>
  /** Opens any place of the app. */
  open: (place: string) => void
}

/** What can be done with an estimate where it stands, the likeliest last. */
export function estimateCommands(
  estimate: DocumentRow<'estimate'>,
  { canEdit, confirm, open }: Options,
): Command[] {
  const { id, company_id, estimate_number: number, status } = estimate
  const isConverted = Boolean(estimate.converted_invoice_id ?? estimate.converted_sales_order_id)
  const canConvert = ['sent', 'accepted'].includes(status) && !isConverted
  const move = (to: string, words: string) => () =>
    moveDocument('estimate', id, to, { success: `Estimate ${words}` })
  const all: (Command | false)[] = [
    status === 'draft' && {
      id: `estimate.delete.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        if (!(await confirm({ title: `Delete ${number}?`, confirmLabel: 'Delete' }))) return
        await deleteDraft('estimate', id, 'Estimate deleted')
        open('estimates')
      },
    },
    {
      id: `estimate.duplicate.${id}`,
      label: 'Duplicate',
      icon: Copy,
      run: async () => open(`estimates/${(await duplicateEstimate(company_id, id)).id}`),
    },
    status === 'draft' && {
      id: `estimate.send.${id}`,
      label: 'Mark Sent',
      icon: Send,
      run: move('sent', 'marked as sent'),
    },
    status === 'sent' && {
      id: `estimate.decline.${id}`,
      label: 'Decline',
      icon: X,
      run: move('declined', 'declined'),
    },
    status === 'sent' && {
      id: `estimate.accept.${id}`,
      label: 'Accept',
      icon: Check,
      run: move('accepted', 'accepted'),
    },
    canConvert && {
      id: `estimate.order.${id}`,
      label: 'Convert to Sales Order',
      icon: ClipboardList,
      run: async () => {
        const order = await makeNextDocument('estimate', id, 'sales_order', 'Sales order created')
        open(`sales-orders/${order.id}`)
      },
    },
    canConvert && {
      id: `estimate.invoice.${id}`,
      label: 'Convert to Invoice',
      icon: FileText,
      run: async () => {
        const invoice = await makeNextDocument('estimate', id, 'invoice', 'Invoice created')
        open(`invoices/${invoice.id}`)
      },
    },
  ]
  return canEdit ? all.filter((command) => command !== false) : []
}
