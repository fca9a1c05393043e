import { Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { validateInvoice } from '#lib/trade/validateDocument.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import { deleteDraft, type WholeDocument } from '../../trade/documents.ts'

interface InvoiceEditorProps {
  stored?: WholeDocument<'invoice'>
  /** Gets the invoice to show next; without one, the list. */
  onClose: (id?: string) => void
}

export function InvoiceEditor({ stored, onClose }: InvoiceEditorProps) {
  const canPost = useMay('sales.post')
  const confirm = useConfirm()
  const remove: Command = {
    id: 'invoice.delete',
    label: 'Delete',
    icon: Trash2,
    run: async () => {
      const { id, invoice_number } = stored!.document
      const title = `Delete ${invoice_number}?`
      if (!(await confirm({ title, confirmLabel: 'Delete' }))) return
      await deleteDraft('invoice', id, 'Invoice deleted')
      onClose()
    },
  }
  return (
    <DocumentEditor
      kind="invoice"
      side="sales"
      title={stored?.document.invoice_number ?? 'New invoice'}
      stored={stored}
      second={{ column: 'due_date', label: 'Due date', days: 30 }}
      validate={validateInvoice}
      finish={{ label: 'Mark as sent', status: 'sent', available: canPost }}
      commands={stored ? [remove] : []}
      onClose={(saved) => onClose(saved?.status === 'sent' ? saved.id : undefined)}
    />
  )
}
