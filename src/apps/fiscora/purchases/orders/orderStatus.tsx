import { DocumentStatus } from '../../trade/DocumentStatus.tsx'

export const orderStatuses: Record<string, string> = {
  draft: 'Draft',
  sent: 'Sent',
  approved: 'Approved',
  partial: 'Part received',
  received: 'Received',
  cancelled: 'Cancelled',
}

/** An order is as far as its goods are. */
export const OrderStatus = ({ status }: { status: string }) => (
  <DocumentStatus status={status} label={orderStatuses[status]} />
)
