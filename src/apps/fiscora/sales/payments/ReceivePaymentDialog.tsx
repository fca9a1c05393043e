import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { documentsOf, type Listed, recordDocumentPayment } from '../../trade/documents.ts'
import { RecordPaymentDialog } from '../../trade/RecordPaymentDialog.tsx'
import { useDocumentSearch } from '../../trade/useDocumentSearch.ts'

/** Asks first which invoice was paid, by its number or its customer, and then how much. */
export function ReceivePaymentDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const { money } = useFinanceFormats()
  const [typed, setTyped] = useState('')
  const search = useDocumentSearch(typed)
  const { data = [], isPending } = useQuery({
    ...documentsOf('invoice', companyId, { status: 'unpaid', ...search }),
    placeholderData: (before) => before,
  })
  const [invoice, setInvoice] = useState<Listed<'invoice'>>()
  if (invoice) {
    return (
      <RecordPaymentDialog
        title={`Payment of ${invoice.invoice_number}`}
        amountDue={invoice.amount_due ?? 0}
        currency={invoice.currency}
        exchangeRate={invoice.exchange_rate}
        onSubmit={(payment) => recordDocumentPayment('invoice', invoice.id, payment)}
        onClose={onClose}
      />
    )
  }
  return (
    <Dialog open onOpenChange={onClose} title="Record Payment" size="sm">
      <DialogBody>
        <Field
          label="Invoice"
          help={
            data.length === 0 && !isPending && !typed
              ? 'Every invoice is paid.'
              : 'Its number, or who paid it.'
          }
        >
          <SuggestInput
            value={typed}
            placeholder="INV-1001"
            onValueChange={setTyped}
            onPick={(id) => setInvoice(data.find((each) => each.id === id))}
            suggestions={data.map((each) => ({
              id: each.id,
              text: each.invoice_number,
              keywords: each.contact_name ?? '',
              detail: `${each.contact_name ?? ''}  ${money(each.amount_due ?? 0, each.currency)}`,
            }))}
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
