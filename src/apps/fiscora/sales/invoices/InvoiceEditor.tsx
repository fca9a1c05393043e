import { Mail, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { validateInvoice } from '#lib/trade/validateDocument.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useDocumentTags } from '../../dimensions/useDocumentTags.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import { deleteDraft, type WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { salespersons } from '../commissions/commissions.ts'
import { InvoiceDesignPicker } from './InvoiceDesignPicker.tsx'
import { SendInvoiceDialog } from './SendInvoiceDialog.tsx'

interface InvoiceEditorProps {
  stored?: WholeDocument<'invoice'>
  /** Gets the invoice to show next; without one, the list. */
  onClose: (id?: string) => void
}

export function InvoiceEditor({ stored, onClose }: InvoiceEditorProps) {
  const canPost = useMay('sales.post')
  const confirm = useConfirm()
  const { companyId } = useCompanyContext()
  const sellers = salespersons.useList(companyId).rows.filter(({ is_active }) => is_active)
  const [sellerId, setSellerId] = useState(stored?.document.salesperson_id ?? '')
  const tags = useDocumentTags('invoice', stored?.document)
  const terms = readFinanceSettings(useActiveCompany()?.settings, 'invoicing').payment_terms_days
  const [isSending, setIsSending] = useState(false)
  const { paperCommand, paperDialog } = usePaper('invoice', (id) => (
    <InvoiceDesignPicker invoiceId={id} />
  ))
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
  const mail: Command = {
    id: 'invoice.mail',
    label: 'Send by e-mail',
    icon: Mail,
    available: canPost,
    run: () => setIsSending(true),
  }
  const invoice = stored?.document
  return (
    <>
      <DocumentEditor
        kind="invoice"
        side="sales"
        title={stored?.document.invoice_number ?? 'New invoice'}
        stored={stored}
        second={{ column: 'due_date', label: 'Due date', days: terms }}
        more={
          <>
            {sellers.length > 0 && (
              <Field label="Salesperson">
                <Select
                  value={sellerId}
                  options={[
                    { value: '', label: 'Nobody' },
                    ...sellers.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                  onValueChange={setSellerId}
                />
              </Field>
            )}
            {tags.fields}
          </>
        }
        moreValues={{ salesperson_id: sellerId || null, ...tags.values }}
        validate={(invoice, status) => [...validateInvoice(invoice), ...tags.check(status)]}
        finish={{ label: 'Mark as sent', status: 'sent', available: canPost }}
        commands={
          invoice
            ? [
                remove,
                { ...paperCommand(invoice.id, invoice.invoice_number), needsSaved: true },
                { ...mail, needsSaved: true },
              ]
            : []
        }
        onClose={(saved) => onClose(saved?.status === 'sent' ? saved.id : undefined)}
      />
      {paperDialog}
      {isSending && invoice && (
        <SendInvoiceDialog invoice={invoice} onClose={() => setIsSending(false)} />
      )}
    </>
  )
}
