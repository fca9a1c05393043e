import { Check, Circle, X } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { writeShortMoment } from '#core/ui/notation.ts'
import type { FinanceApprovalRequest } from './approvals.ts'

interface ApprovalStepsProps {
  request: FinanceApprovalRequest
  mode: string
  approvers: readonly { userId: string; name: string }[]
}

/** Who has to agree, in their order, and what each has said. */
export function ApprovalSteps({ request, mode, approvers }: ApprovalStepsProps) {
  const isSequential = mode !== 'parallel'
  return (
    <ol className="grid gap-2">
      {request.approver_ids.map((id, position) => {
        const decision = request.decisions.findLast(({ user_id }) => user_id === id)
        const isAwaited =
          request.status === 'pending' &&
          (isSequential ? position === request.current_level : !decision)
        const state = decision?.decision ?? (isAwaited ? 'awaited' : 'later')
        const Mark = state === 'approved' ? Check : state === 'rejected' ? X : Circle
        const name = approvers.find(({ userId }) => userId === id)?.name ?? 'Someone who left'
        return (
          <li key={id} className="flex items-start gap-2">
            <Mark
              aria-hidden
              className={cn(
                'mt-0.5 size-4 shrink-0',
                {
                  approved: 'text-success',
                  rejected: 'text-destructive',
                  awaited: 'text-warning',
                  later: 'text-muted-foreground',
                }[state],
              )}
            />
            <div className="min-w-0">
              <p className="truncate">{name}</p>
              <p className="text-muted-foreground text-xs">
                {decision
                  ? `${decision.decision === 'approved' ? 'Approved' : 'Rejected'} ${writeShortMoment(decision.at)}`
                  : isAwaited
                    ? 'Awaiting decision'
                    : isSequential && position > 0 && `Level ${position + 1}`}
              </p>
              {decision?.comment && <p className="text-xs">"{decision.comment}"</p>}
            </div>
          </li>
        )
      })}
    </ol>
  )
}
