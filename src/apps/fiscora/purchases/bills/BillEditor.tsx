import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { localToday } from '#lib/day.ts'
import { numberText } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { validateBill } from '#lib/trade/validateDocument.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { findExchangeRate } from '../../currencies/exchangeRates.ts'
import { useDocumentTags } from '../../dimensions/useDocumentTags.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { contacts } from '../../trade/choices.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { deleteDraft, type WholeDocument } from '../../trade/documents.ts'
import { ApprovalPanel } from '../approvals/ApprovalPanel.tsx'
import { useApprovalGate } from '../approvals/useApprovalGate.ts'
import { MatchPanel } from '../matching/MatchPanel.tsx'
import type { BilledLine } from '../matching/useThreeWayMatch.ts'
import { billableOrders, outstandingLines } from './bills.ts'

interface BillEditorProps {
  stored?: WholeDocument<'bill'>
  onClose: ShowDocument
}

export function BillEditor({ stored, onClose }: BillEditorProps) {
  const { companyId } = useCompanyContext()
  const canPost = useMay('purchases.post')
  const confirm = useConfirm()
  const orders = useQuery(billableOrders(companyId)).data ?? []
  const people = contacts.useList(companyId).rows
  const bill = stored?.document
  const [number, setNumber] = useState(bill?.bill_number ?? '')
  const tags = useDocumentTags('bill', bill)
  const [orderId, setOrderId] = useState(bill?.purchase_order_id ?? null)
  const [filled, setFilled] = useState<ComponentProps<typeof DocumentEditor<'bill'>>['filled']>()
  const { finish, override } = useApprovalGate(
    { kind: 'bill', status: 'awaiting_payment', label: 'Post bill', available: canPost },
    bill,
  )

  const fillFromOrder = async (id: string) => {
    try {
      const order = orders.find((each) => each.id === id)
      const received = await outstandingLines(id, bill?.id)
      const isEarly = received.length === 0
      const lines = isEarly ? await outstandingLines(id, bill?.id, true) : received
      if (!order || lines.length === 0) {
        financeToast.info(
          'No outstanding lines on this PO — everything has already been received and billed.',
        )
        return
      }
      const ownRate = await findExchangeRate(order.company_id, order.currency, localToday())
      setOrderId(id)
      setFilled({
        head: {
          contact_id: order.contact_id,
          currency: order.currency.toUpperCase(),
          // The bill has the rate of its own day; the order's helps where the company has none.
          rate: ownRate ? '' : numberText(order.exchange_rate),
        },
        term: people.find((each) => each.id === order.contact_id)?.payment_terms ?? 30,
        lines,
      })
      financeToast.success(
        `Prefilled ${plural(lines.length, 'line')} from PO${isEarly ? '. The goods are still to come' : ''}`,
      )
    } catch (cause) {
      financeToast.error(cause, 'Could not prefill from PO')
    }
  }
  const remove: Command = {
    id: 'bill.delete',
    label: 'Delete',
    icon: Trash2,
    run: async () => {
      const title = `Delete ${bill!.bill_number}?`
      if (!(await confirm({ title, confirmLabel: 'Delete' }))) return
      await deleteDraft('bill', bill!.id, 'Bill deleted')
      onClose()
    },
  }
  return (
    <DocumentEditor
      kind="bill"
      side="purchases"
      title={bill?.bill_number ?? 'New bill'}
      stored={stored}
      filled={filled}
      second={{ column: 'due_date', label: 'Due date', days: 30 }}
      more={(typed) => (
        <>
          <Field label="Purchase order" optional>
            <Combobox
              value={orderId}
              placeholder="None"
              emptyText="No order was sent yet."
              options={orders.map(({ id, po_number, contact }) => ({
                value: id,
                text: [po_number, contact?.name].filter(Boolean).join(' · '),
              }))}
              onValueChange={(id) => void fillFromOrder(id)}
            />
          </Field>
          <Field label="Bill number" optional>
            <Input value={number} placeholder="Next number" onValueChange={setNumber} />
          </Field>
          {tags.fields}
          {bill && <ApprovalPanel documentId={bill.id} number={bill.bill_number} />}
          {bill?.purchase_order_id && (
            <MatchPanel
              billId={bill.id}
              purchaseOrderId={bill.purchase_order_id}
              typed={typed as readonly BilledLine[]}
              isShort
            />
          )}
        </>
      )}
      moreValues={{
        purchase_order_id: orderId,
        ...tags.values,
        ...(number.trim() && { bill_number: number.trim() }),
      }}
      showAccounts
      validate={(typed, status) => [...validateBill(typed), ...tags.check(status)]}
      finish={finish}
      commands={bill ? [remove, ...override] : []}
      onClose={(saved, isFinished) => onClose(isFinished ? saved?.id : undefined)}
    />
  )
}
