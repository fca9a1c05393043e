import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { readDocumentSettings } from '#lib/ledger/documentTemplates.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import type { Listed } from '../../trade/documents.ts'
import { readRecipients, sendInvoiceEmail } from './sendInvoice.ts'

interface SendInvoiceDialogProps {
  invoice: Pick<Listed<'invoice'>, 'id' | 'invoice_number' | 'status' | 'contact_email'>
  onClose: () => void
  onSent?: () => void
}

export function SendInvoiceDialog({ invoice, onClose, onSent }: SendInvoiceDialogProps) {
  const { id, invoice_number, status, contact_email } = invoice
  const company = useActiveCompany()
  const [typed, setTyped] = useState(contact_email ?? '')
  const [message, setMessage] = useState('')
  const [attachPdf, setAttachPdf] = useState(
    () => readDocumentSettings(company?.settings).attach_pdf_on_send,
  )
  const send = async () => {
    const { addresses, mistakes } = readRecipients(typed)
    if (mistakes.length > 0) return { recipients: `“${mistakes[0]}” is no e-mail address.` }
    if (addresses.length === 0) return { recipients: 'Add at least one recipient email' }
    await sendInvoiceEmail({ id, recipients: addresses, message, attachPdf })
    onSent?.()
  }
  return (
    <FormDialog
      title={`Send ${invoice_number}`}
      description={
        status === 'draft' ? 'This also books it: a sent invoice no longer changes.' : undefined
      }
      submitLabel="Send"
      size="sm"
      onSubmit={send}
      onClose={onClose}
    >
      <Field label="To" name="recipients" help="Several addresses are parted by commas.">
        <Input
          value={typed}
          placeholder="accounts@example.com"
          autoComplete="off"
          onValueChange={setTyped}
        />
      </Field>
      <Field label="Message" optional help="In place of the usual words of your template.">
        <Textarea value={message} onChange={({ target }) => setMessage(target.value)} />
      </Field>
      <Checkbox label="Attach the PDF" checked={attachPdf} onCheckedChange={setAttachPdf} />
    </FormDialog>
  )
}
