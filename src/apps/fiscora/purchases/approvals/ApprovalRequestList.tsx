import { Link } from 'react-router'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { writeShortDate } from '#core/ui/notation.ts'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import type { FinanceApprovalRequest } from './approvals.ts'
import { approvalTones } from './approvalTones.ts'

const places: Record<string, string> = {
  bill: 'bills',
  purchase_order: 'purchase-orders',
  expense: 'expenses',
  reimbursement: 'reimbursements',
}
interface ApprovalRequestListProps {
  items: readonly FinanceApprovalRequest[]
  onDecide: (request: FinanceApprovalRequest, decision: 'approved' | 'rejected') => unknown
  showActions?: boolean
}

export function ApprovalRequestList({ items, onDecide, showActions }: ApprovalRequestListProps) {
  const { money } = useFinanceFormats()
  if (items.length === 0) {
    return <p className="py-8 text-center text-muted-foreground">Nothing here.</p>
  }
  return (
    <ul className="divide-y rounded-lg border bg-card">
      {items.map((request) => {
        const { id, document_type, document_id, amount, current_level, approver_ids } = request
        const type = capitalize(document_type.replaceAll('_', ' '))
        const level = Math.min(current_level + 1, approver_ids.length)
        return (
          <li key={id} className="flex items-center gap-4 px-4 py-2.5">
            <div className="min-w-0 flex-1">
              <p className="truncate">
                {request.number && places[document_type] ? (
                  <Link
                    to={`/fiscora/${places[document_type]}/${document_id}`}
                    className="font-medium text-primary hover:underline"
                  >
                    {type} {request.number}
                  </Link>
                ) : (
                  <span className="font-medium">{type}</span>
                )}
                {request.contact_name && (
                  <span className="text-muted-foreground"> · {request.contact_name}</span>
                )}
              </p>
              <p className="text-muted-foreground text-xs">
                {amount !== null && `${money(amount)} · `}
                {`Level ${level} of ${approver_ids.length} · ${writeShortDate(request.created_at)}`}
              </p>
            </div>
            <StatusBadge tone={approvalTones[request.status]}>
              {capitalize(request.status)}
            </StatusBadge>
            {showActions && (
              <div className="flex gap-2">
                <Button size="sm" variant="outline" onClick={() => onDecide(request, 'rejected')}>
                  Reject
                </Button>
                <Button size="sm" onClick={() => onDecide(request, 'approved')}>
                  Approve
                </Button>
              </div>
            )}
          </li>
        )
      })}
    </ul>
  )
}
