import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { capitalize } from '#lib/text.ts'
import { mayDecide } from '#lib/trade/approvals.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { colleaguesOf } from '../../security/members.ts'
import { ApprovalSteps } from './ApprovalSteps.tsx'
import { requestOf, useDecide } from './approvals.ts'
import { approvalTones } from './approvalTones.ts'
import { RejectDialog } from './RejectDialog.tsx'

/** Where a document's approval stands, for whoever asked and for whoever decides. */
export function ApprovalPanel({ documentId, number }: { documentId: string; number: string }) {
  const { user } = useAuth()
  const company = useActiveCompany()
  const { data: request } = useQuery(requestOf(documentId))
  const approvers = useQuery(colleaguesOf(company?.workspace_id)).data ?? []
  const decide = useDecide()
  const [isRejecting, setIsRejecting] = useState(false)
  if (!request) return null
  const { id, mode, status } = request
  return (
    <section className="col-span-full grid shrink-0 gap-3 rounded-lg border bg-card p-3">
      <header className="flex h-7 items-center gap-3">
        <h3 className="font-semibold">Approval</h3>
        <StatusBadge tone={approvalTones[status]}>{capitalize(status)}</StatusBadge>
        {mayDecide(request, user?.id, mode) && (
          <div className="ml-auto flex flex-wrap gap-2">
            <Button size="sm" variant="outline" onClick={() => setIsRejecting(true)}>
              Reject
            </Button>
            <Button size="sm" onClick={() => decide({ id, decision: 'approved' })}>
              Approve
            </Button>
          </div>
        )}
      </header>
      <ApprovalSteps request={request} mode={mode} approvers={approvers} />
      {isRejecting && (
        <RejectDialog
          document={number}
          onReject={(comment) => decide({ id, decision: 'rejected', comment })}
          onClose={() => setIsRejecting(false)}
        />
      )}
    </section>
  )
}
