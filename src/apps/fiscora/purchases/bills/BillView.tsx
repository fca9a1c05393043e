import { useQuery } from '@tanstack/react-query'
import { Ban, Copy, HandCoins } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import type { Command } from '#core/ui/commands.ts'
import { utcToday } from '#lib/day.ts'
import { shownInvoiceStatus } from '#lib/trade/invoiceStatus.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { DocumentPayments } from '../../trade/DocumentPayments.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { DocumentView } from '../../trade/DocumentView.tsx'
import {
  documentOf,
  moveDocument,
  recordDocumentPayment,
  type WholeDocument,
} from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { RecordPaymentDialog } from '../../trade/RecordPaymentDialog.tsx'
import { ApprovalPanel } from '../approvals/ApprovalPanel.tsx'
import { MatchPanel } from '../matching/MatchPanel.tsx'
import { duplicateBill, paymentsOfBill } from './bills.ts'

interface BillViewProps {
  bill: WholeDocument<'bill'>
  onClose: ShowDocument
}

export function BillView({ bill: { document, lines }, onClose }: BillViewProps) {
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const canEdit = useMay('purchases.edit')
  const canPost = useMay('purchases.post')
  const { id, bill_number, currency, status, purchase_order_id, journal_entry_id } = document
  const payments = useQuery(paymentsOfBill(id)).data ?? []
  const order = useQuery(documentOf('purchase_order', purchase_order_id)).data?.document
  const [isPaying, setIsPaying] = useState(false)
  const { paperCommand, paperDialog } = usePaper('bill')
  const due = document.amount_due ?? 0
  const link = (address: string, text: string) => (
    <Link to={address} className="text-primary hover:underline">
      {text}
    </Link>
  )
  const commands: Command[] = [
    {
      id: 'bill.void',
      label: 'Void',
      icon: Ban,
      available: canPost && status === 'awaiting_payment',
      run: async () => {
        const agreed = await askToTakeBack(
          {
            title: `Void ${bill_number}?`,
            description: 'Its entry in the ledger is reversed, and nothing is owed any more.',
            confirmLabel: 'Void bill',
          },
          document.journal_entry_id,
        )
        if (agreed)
          await moveDocument('bill', id, 'void', { details: agreed, success: 'Bill voided' })
      },
    },
    {
      id: 'bill.duplicate',
      label: 'Duplicate',
      icon: Copy,
      available: canEdit,
      run: async () => onClose((await duplicateBill(document.company_id, id)).id),
    },
    paperCommand(id, bill_number),
    {
      id: 'bill.pay',
      label: 'Record payment',
      icon: HandCoins,
      available: canPost && due > 0 && status !== 'draft',
      run: () => setIsPaying(true),
    },
  ]
  return (
    <DocumentView
      title={bill_number}
      status={<DocumentStatus status={shownInvoiceStatus(document, utcToday())} />}
      facts={[
        ['Vendor', document.contact_name ?? '—'],
        ['Issued', formats.day(document.issue_date)],
        ['Due', formats.day(document.due_date)],
        order && ['Purchase order', link(`/fiscora/purchase-orders/${order.id}`, order.po_number)],
        document.exchange_rate !== null && [
          'Exchange rate',
          `${formats.figure(document.exchange_rate)} ${currency} for one ${formats.currency}`,
        ],
        journal_entry_id !== null && [
          'Ledger',
          link(entryAddress(journal_entry_id), 'Journal entry'),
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
      <DocumentPayments
        kind="bill"
        documentId={id}
        payments={payments}
        currency={currency}
        canDelete={canPost}
      />
      {purchase_order_id && <MatchPanel billId={id} purchaseOrderId={purchase_order_id} />}
      <ApprovalPanel documentId={id} number={bill_number} />
      {paperDialog}
      {isPaying && (
        <RecordPaymentDialog
          amountDue={due}
          currency={currency}
          exchangeRate={document.exchange_rate}
          onSubmit={(payment) => recordDocumentPayment('bill', id, payment)}
          onClose={() => setIsPaying(false)}
        />
      )}
    </DocumentView>
  )
}
