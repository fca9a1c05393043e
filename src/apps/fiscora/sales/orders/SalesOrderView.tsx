import { Link } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { DocumentView } from '../../trade/DocumentView.tsx'
import type { WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { OrderDeliveries } from '../deliveries/OrderDeliveries.tsx'
import { orderCommands } from './orderCommands.ts'

interface SalesOrderViewProps {
  order: WholeDocument<'sales_order'>
  onClose: ShowDocument
}

export function SalesOrderView({ order: { document, lines }, onClose }: SalesOrderViewProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { paperCommand, paperDialog } = usePaper('sales_order')
  const { id, order_number, converted_invoice_id, source_estimate_id } = document
  const link = (place: string, text: string) => (
    <Link to={`/fiscora/${place}`} className="text-primary hover:underline">
      {text}
    </Link>
  )
  return (
    <DocumentView
      title={order_number}
      status={<DocumentStatus status={document.status} />}
      facts={[
        ['Customer', document.contact_name],
        ['Ordered', formats.day(document.issue_date)],
        document.reference !== null && ['Reference', document.reference],
        source_estimate_id !== null && [
          'From',
          link(`estimates/${source_estimate_id}`, 'Estimate'),
        ],
        converted_invoice_id !== null && [
          'Invoiced',
          link(`invoices/${converted_invoice_id}`, 'Invoice'),
        ],
      ]}
      document={document}
      lines={lines}
      commands={[
        paperCommand(id, order_number),
        ...orderCommands(document, { canEdit, confirm, open }),
      ]}
      onClose={() => onClose()}
    >
      <OrderDeliveries orderId={id} lines={lines} />
      {paperDialog}
    </DocumentView>
  )
}
