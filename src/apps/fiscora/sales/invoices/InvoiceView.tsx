import { useQuery } from '@tanstack/react-query'
import { Ban, Copy, HandCoins, Mail } from 'lucide-react'
import { useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { utcToday } from '#lib/day.ts'
import { shownInvoiceStatus } from '#lib/trade/invoiceStatus.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { DocumentPayments } from '../../trade/DocumentPayments.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { DocumentView } from '../../trade/DocumentView.tsx'
import { recordDocumentPayment, type WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { RecordPaymentDialog } from '../../trade/RecordPaymentDialog.tsx'
import { UndeliveredGoods } from '../deliveries/UndeliveredGoods.tsx'
import { InvoiceDesignPicker } from './InvoiceDesignPicker.tsx'
import { duplicateInvoice, paymentsOf, updateInvoiceStatus } from './invoices.ts'
import { SendInvoiceDialog } from './SendInvoiceDialog.tsx'

interface InvoiceViewProps {
  invoice: WholeDocument<'invoice'>
  onClose: (id?: string) => void
}

export function InvoiceView({ invoice: { document, lines }, onClose }: InvoiceViewProps) {
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  const payments = useQuery(paymentsOf(document.id)).data ?? []
  const [isPaying, setIsPaying] = useState(false)
  const [isSending, setIsSending] = useState(false)
  const { paperCommand, paperDialog } = usePaper(
    'invoice',
    canEdit ? (invoiceId) => <InvoiceDesignPicker invoiceId={invoiceId} /> : undefined,
  )
  const { id, invoice_number, currency, status } = document
  const due = document.amount_due ?? 0

  const commands: Command[] = [
    {
      id: 'invoice.void',
      label: 'Void',
      icon: Ban,
      available: canPost && ['sent', 'viewed'].includes(status),
      run: async () => {
        const agreed = await askToTakeBack(
          {
            title: `Void ${invoice_number}?`,
            description: 'Its entry in the ledger is reversed, and nothing is owed any more.',
            confirmLabel: 'Void invoice',
          },
          document.journal_entry_id,
        )
        if (agreed) await updateInvoiceStatus(id, 'void', agreed)
      },
    },
    {
      id: 'invoice.duplicate',
      label: 'Duplicate',
      icon: Copy,
      available: canEdit,
      run: async () => onClose((await duplicateInvoice(document.company_id, id)).id),
    },
    paperCommand(id, invoice_number),
    {
      id: 'invoice.mail',
      label: 'Send by e-mail',
      icon: Mail,
      available: canEdit && !['void', 'cancelled'].includes(status),
      run: () => setIsSending(true),
    },
    {
      id: 'invoice.pay',
      label: 'Record payment',
      icon: HandCoins,
      available: canPost && due > 0,
      run: () => setIsPaying(true),
    },
  ]

  return (
    <DocumentView
      title={invoice_number}
      status={<DocumentStatus status={shownInvoiceStatus(document, utcToday())} />}
      facts={[
        ['Customer', document.contact_name ?? 'Walk-in Customer'],
        ['Issued', formats.day(document.issue_date)],
        ['Due', formats.day(document.due_date)],
        document.exchange_rate !== null && [
          'Exchange rate',
          `${formats.figure(document.exchange_rate)} ${currency} for one ${formats.currency}`,
        ],
        document.paid_before !== null && ['Ledger', 'In the opening balances'],
        document.journal_entry_id !== null && [
          'Ledger',
          <PostedEntryLink key="entry" id={document.journal_entry_id} />,
        ],
      ]}
      document={document}
      lines={lines}
      more={[
        ...(document.amount_paid ? [['Paid', document.amount_paid] as [string, number]] : []),
        ['Balance due', due],
      ]}
      commands={commands}
      onClose={() => onClose()}
    >
      <UndeliveredGoods invoiceId={id} issuedOn={document.issue_date} />
      <DocumentPayments
        kind="invoice"
        documentId={id}
        payments={payments}
        currency={currency}
        canDelete={canPost}
      />
      {paperDialog}
      {isSending && <SendInvoiceDialog invoice={document} onClose={() => setIsSending(false)} />}
      {isPaying && (
        <RecordPaymentDialog
          amountDue={due}
          currency={currency}
          exchangeRate={document.exchange_rate}
          onSubmit={(payment) => recordDocumentPayment('invoice', id, payment)}
          onClose={() => setIsPaying(false)}
        />
      )}
    </DocumentView>
  )
}
