import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { validateSalesOrder } from '#lib/trade/validateDocument.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import type { WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { orderCommands } from './orderCommands.ts'

interface SalesOrderEditorProps {
  stored?: WholeDocument<'sales_order'>
  onClose: ShowDocument
}

export function SalesOrderEditor({ stored, onClose }: SalesOrderEditorProps) {
  const confirm = useConfirm()
  const { open } = useFrame()
  const { paperCommand, paperDialog } = usePaper('sales_order')
  const [reference, setReference] = useState(stored?.document.reference ?? '')
  const order = stored?.document
  const cancel = order && orderCommands(order, { canEdit: true, confirm, open })[0]
  return (
    <>
      <DocumentEditor
        kind="sales_order"
        side="sales"
        title={order?.order_number ?? 'New sales order'}
        stored={stored}
        more={
          <Field label="Reference" optional>
            <Input value={reference} onValueChange={setReference} />
          </Field>
        }
        moreValues={{ reference: reference.trim() || null }}
        validate={validateSalesOrder}
        finish={{ label: 'Confirm', status: 'confirmed' }}
        commands={
          order && cancel
            ? [cancel, { ...paperCommand(order.id, order.order_number), needsSaved: true }]
            : []
        }
        onClose={(saved) => onClose(saved?.status === 'confirmed' ? saved.id : undefined)}
      />
      {paperDialog}
    </>
  )
}
