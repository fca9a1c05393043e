import { useQuery } from '@tanstack/react-query'
import { Ban, PackageCheck, ReceiptText } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import { checkPoReceivable } from '#lib/trade/goodsReceipts.ts'
import { canConvertPoToBill } from '#lib/trade/purchaseOrders.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { DocumentView } from '../../trade/DocumentView.tsx'
import { moveDocument, type WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { ApprovalPanel } from '../approvals/ApprovalPanel.tsx'
import { billOrder, unbilledLines } from '../bills/bills.ts'
import { ReceiveGoodsDialog } from '../receipts/ReceiveGoodsDialog.tsx'
import { type EarlierBill, EarlierBillDialog } from './EarlierBillDialog.tsx'
import { OrderStatus } from './orderStatus.tsx'
import { papersOfOrder } from './papersOfOrder.ts'

interface PurchaseOrderViewProps {
  order: WholeDocument<'purchase_order'>
  onClose: ShowDocument
}

export function PurchaseOrderView({ order, onClose }: PurchaseOrderViewProps) {
  const { document, lines } = order
  const { id, po_number, status } = document
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { open } = useFrame()
  const canEdit = useMay('purchases.edit')
  const canPost = useMay('purchases.post')
  const { bills = [], receipts = [] } = useQuery(papersOfOrder(id)).data ?? {}
  const unbilled = useQuery(unbilledLines(id)).data ?? []
  const { paperCommand, paperDialog } = usePaper('purchase_order')
  const [isReceiving, setIsReceiving] = useState(false)
  const [offered, setOffered] = useState<EarlierBill[]>()

  const createBill = async () => open(`bills/${(await billOrder(document)).id}`)
  const commands: Command[] = [
    {
      id: 'purchase-order.cancel',
      label: 'Cancel order',
      icon: Ban,
      available: canEdit && (status === 'sent' || status === 'approved'),
      run: async () => {
        const agreed = await confirm({
          title: `Cancel ${po_number}?`,
          description: 'Nothing more can be received or billed for it.',
          confirmLabel: 'Cancel order',
          cancelLabel: 'Keep it',
        })
        if (agreed) {
          await moveDocument('purchase_order', id, 'cancelled', { success: 'Order cancelled' })
        }
      },
    },
    paperCommand(id, po_number),
    {
      id: 'purchase-order.bill',
      label: 'Create bill',
      icon: ReceiptText,
      available: canEdit && unbilled.length > 0 && canConvertPoToBill({ status }, lines.length).ok,
      run: async () => {
        // Whoever entered the bill first would pay a second one as well.
        const earlier = canPost
          ? await callDatabase('ledgra_bills_before_order', { p_po_id: id })
          : []
        if (earlier.length > 0) setOffered(earlier)
        else await createBill()
      },
    },
    {
      id: 'purchase-order.receive',
      label: 'Receive goods',
      icon: PackageCheck,
      available: canPost && checkPoReceivable(document, lines).reason === 'ok',
      run: () => setIsReceiving(true),
    },
  ]
  return (
    <DocumentView
      title={po_number}
      status={<OrderStatus status={status} />}
      facts={[
        ['Vendor', document.contact_name],
        ['Ordered', formats.day(document.order_date)],
        document.expected_date !== null && ['Expected', formats.day(document.expected_date)],
        document.reference !== null && ['Reference', document.reference],
        document.exchange_rate !== null && [
          'Exchange rate',
          `${formats.figure(document.exchange_rate)} ${document.currency} for one ${formats.currency}`,
        ],
      ]}
      document={document}
      lines={lines}
      commands={commands}
      onClose={() => onClose()}
    >
      {offered && (
        <EarlierBillDialog
          orderId={id}
          bills={offered}
          onCreate={createBill}
          onClose={() => setOffered(undefined)}
        />
      )}
      {lines.some(({ quantity_received }) => quantity_received > 0) && (
        <section className="grid shrink-0 gap-2">
          <h3 className="font-semibold">Received</h3>
          <ul className="divide-y rounded-lg border bg-card">
            {lines.map((line) => (
              <li key={line.id} className="flex h-9 items-center gap-4 px-3">
                <span className="min-w-0 flex-1 truncate">{line.description}</span>
                <span className="tabular-nums">
                  {formats.figure(line.quantity_received)} of {formats.figure(line.quantity)}
                </span>
              </li>
            ))}
          </ul>
        </section>
      )}
      {receipts.length + bills.length > 0 && (
        <section className="grid shrink-0 gap-2">
          <h3 className="font-semibold">Made from this order</h3>
          <ul className="divide-y rounded-lg border bg-card">
            {[
              ...receipts.map((each) => ({
                ...each,
                place: 'goods-receipts',
                day: each.receipt_date,
              })),
              ...bills.map((each) => ({ ...each, place: 'bills', day: each.issue_date })),
            ].map(({ id: paperId, place, number, day, status: state }) => (
              <li key={paperId} className="flex h-9 items-center gap-4 px-3">
                <Link
                  to={`/fiscora/${place}/${paperId}`}
                  className="font-medium text-primary hover:underline"
                >
                  {number}
                </Link>
                <span className="flex-1 text-muted-foreground">{formats.day(day)}</span>
                <DocumentStatus status={state} />
              </li>
            ))}
          </ul>
        </section>
      )}
      <ApprovalPanel documentId={id} number={po_number} />
      {paperDialog}
      {isReceiving && <ReceiveGoodsDialog order={order} onClose={() => setIsReceiving(false)} />}
    </DocumentView>
  )
}
