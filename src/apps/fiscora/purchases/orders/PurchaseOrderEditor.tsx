import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { validatePurchaseOrder } from '#lib/trade/validateDocument.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { deleteDraft, type WholeDocument } from '../../trade/documents.ts'
import { ApprovalPanel } from '../approvals/ApprovalPanel.tsx'
import { useApprovalGate } from '../approvals/useApprovalGate.ts'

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
          <Field label="Reference" optional>
            <Input value={reference} onValueChange={setReference} />
          </Field>
          <Field label="PO number" optional>
            <Input value={number} placeholder="Next number" onValueChange={setNumber} />
          </Field>
          {order && <ApprovalPanel documentId={order.id} number={order.po_number} />}
        </>
      }
      moreValues={{
        reference: reference.trim() || null,
        ...(number.trim() && { po_number: number.trim() }),
      }}
      showAccounts
      validate={validatePurchaseOrder}
      finish={finish}
      commands={order ? [remove, ...override] : []}
      onClose={(saved, isFinished) => onClose(isFinished ? saved?.id : undefined)}
    />
  )
}
