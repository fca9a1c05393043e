import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { validatePurchaseOrder } from '#lib/trade/validateDocument.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { deleteDraft, type WholeDocument } from '../../trade/documents.ts'
import { ApprovalPanel } from '../approvals/ApprovalPanel.tsx'
import { useApprovalGate } from '../approvals/useApprovalGate.ts'

const paymentTerms = [
  { value: '', label: 'None' },
  { value: 'on_receipt', label: 'On receipt' },
  ...[15, 30, 45, 60, 90].map((days) => ({ value: `net_${days}`, label: `Net ${days}` })),
]

interface PurchaseOrderEditorProps {
  stored?: WholeDocument<'purchase_order'>
  onClose: ShowDocument
}

export function PurchaseOrderEditor({ stored, onClose }: PurchaseOrderEditorProps) {
  const order = stored?.document
  const confirm = useConfirm()
  const canEdit = useMay('purchases.edit')
  const [number, setNumber] = useState(order?.po_number ?? '')
  const [reference, setReference] = useState(order?.reference ?? '')
  // A new order tells both in its notes, where a draft has them.
  const [terms, setTerms] = useState('')
  const [shipTo, setShipTo] = useState('')
  const { finish, override } = useApprovalGate(
    { kind: 'purchase_order', status: 'sent', label: 'Mark as sent', available: canEdit },
    order,
  )
  const remove: Command = {
    id: 'purchase-order.delete',
    label: 'Delete',
    icon: Trash2,
    run: async () => {
      const title = `Delete ${order!.po_number}?`
      if (!(await confirm({ title, confirmLabel: 'Delete' }))) return
      await deleteDraft('purchase_order', order!.id, 'Purchase order deleted')
      onClose()
    },
  }
  return (
    <DocumentEditor
      kind="purchase_order"
      side="purchases"
      title={order?.po_number ?? 'New purchase order'}
      stored={stored}
      second={{ column: 'expected_date', label: 'Expected', days: 0, optional: true }}
      more={
        <>
          {!order && (
            <Field label="Ship to" optional>
              <Input value={shipTo} onValueChange={setShipTo} />
            </Field>
          )}
          <Field label="Reference" optional>
            <Input value={reference} onValueChange={setReference} />
          </Field>
          <Field label="PO number" optional>
            <Input value={number} placeholder="Next number" onValueChange={setNumber} />
          </Field>
          {!order && (
            <Field label="Payment terms">
              <Select options={paymentTerms} value={terms} onValueChange={setTerms} />
            </Field>
          )}
          {order && <ApprovalPanel documentId={order.id} number={order.po_number} />}
        </>
      }
      moreValues={{
        reference: reference.trim() || null,
        ...(number.trim() && { po_number: number.trim() }),
      }}
      notesAbove={[
        terms && `Payment terms: ${terms.replace('_', ' ').toUpperCase()}`,
        shipTo.trim() && `Ship to: ${shipTo.trim()}`,
      ]}
      showAccounts
      validate={validatePurchaseOrder}
      finish={finish}
      commands={order ? [remove, ...override] : []}
      onClose={(saved, isFinished) => onClose(isFinished ? saved?.id : undefined)}
    />
  )
}
