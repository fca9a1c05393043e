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
import { estimateCommands } from './estimateCommands.ts'

interface EstimateViewProps {
  estimate: WholeDocument<'estimate'>
  onClose: ShowDocument
}

export function EstimateView({ estimate: { document, lines }, onClose }: EstimateViewProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { open } = useFrame()
  const canEdit = useMay('sales.edit')
  const { paperCommand, paperDialog } = usePaper('estimate')
  const { id, estimate_number, converted_invoice_id, converted_sales_order_id } = document
  const next = converted_invoice_id
    ? (['Invoice', `/fiscora/invoices/${converted_invoice_id}`] as const)
    : converted_sales_order_id &&
      (['Sales order', `/fiscora/sales-orders/${converted_sales_order_id}`] as const)
  return (
    <DocumentView
      title={estimate_number}
      status={<DocumentStatus status={document.status} />}
      facts={[
        ['Customer', document.contact_name],
        ['Issued', formats.day(document.issue_date)],
        ['Valid until', formats.day(document.expiry_date)],
        next
          ? [
              'Became',
              <Link key="next" to={next[1]} className="text-primary hover:underline">
                {next[0]}
              </Link>,
            ]
          : undefined,
      ]}
      document={document}
      lines={lines}
      commands={[
        paperCommand(id, estimate_number),
        ...estimateCommands(document, { canEdit, confirm, open }),
      ]}
      onClose={() => onClose()}
    >
      {paperDialog}
    </DocumentView>
  )
}
