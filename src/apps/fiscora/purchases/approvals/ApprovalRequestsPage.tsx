import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { mayDecide } from '#lib/trade/approvals.ts'
import { ApprovalRequestList } from './ApprovalRequestList.tsx'
import { type FinanceApprovalRequest, useApprovals } from './approvals.ts'
import { RejectDialog } from './RejectDialog.tsx'

/** What waits for the reader comes first, then everything else. */
export default function ApprovalRequestsPage() {
  const { requestQuery, stats, decide } = useApprovals()
  const { user } = useAuth()
  const [rejected, setRejected] = useState<FinanceApprovalRequest>()
  const onDecide = (request: FinanceApprovalRequest, decision: 'approved' | 'rejected') =>
    decision === 'rejected' ? setRejected(request) : decide({ id: request.id, decision })
  return (
    <>
      <FigureRow>
        <Figure label="Waiting for you" value={stats.mine} />
        <Figure label="Pending" value={stats.pending} />
        <Figure label="Approved" value={stats.approved} />
        <Figure label="Rejected" value={stats.rejected} />
      </FigureRow>
      <QueryView query={requestQuery} failure="The requests could not be loaded.">
        {(requests) => {
          const isMine = (request: FinanceApprovalRequest) =>
            mayDecide(request, user?.id, request.mode)
          return (
            <>
              <section className="grid gap-2">
                <h2 className="font-semibold">Waiting for you</h2>
                <ApprovalRequestList
                  items={requests.filter(isMine)}
                  onDecide={onDecide}
                  showActions
                />
              </section>
              <section className="grid gap-2">
                <h2 className="font-semibold">All others</h2>
                <ApprovalRequestList
                  items={requests.filter((request) => !isMine(request))}
                  onDecide={onDecide}
                />
              </section>
            </>
          )
        }}
      </QueryView>
      {rejected && (
        <RejectDialog
          document={rejected.number ?? 'this document'}
          onReject={(comment) => decide({ id: rejected.id, decision: 'rejected', comment })}
          onClose={() => setRejected(undefined)}
        />
      )}
    </>
  )
}
