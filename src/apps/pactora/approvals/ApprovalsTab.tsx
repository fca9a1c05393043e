/*
 * Shows every request for approval made on one contract, grouped by request, with a form on top
 * when it is the reader's turn. One query feeds it all: its open rows decide whether the form
 * appears and whether asking or taking back is offered. Asking and passing on each open a dialog,
 * held in this tab's state. Passing on can start from the reader's own form or, for admins, from a
 * row whose approver has left; both set the same state and so end in the same dialog.
 */
import { CornerUpRight, Stamp, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { ContractTabProps } from '../contract/contractTabs.ts'
import { usePactora } from '../parts/usePactora.ts'
import { ApprovalStatus } from './ApprovalStatusIcon.tsx'
import { AskDialog } from './AskDialog.tsx'
import { approvalsOfContract, type ContractApproval, withdrawApproval } from './approvals.ts'
import { DecisionForm } from './DecisionForm.tsx'
import { DelegateDialog } from './DelegateDialog.tsx'

/** What was asked for at once, the latest first. */
const requestsOf = (rows: readonly ContractApproval[]) =>
  [...Map.groupBy(rows, ({ request_id }) => request_id).values()].map((request) =>
    request.toSorted((a, b) => a.sequence - b.sequence || a.id.localeCompare(b.id)),
  )

/**
 * Undecided covers two states: “pending” is somebody's turn now, “waiting” comes up after earlier
 * steps. Both block a new request and both can be taken back.
 */
const isOpen = ({ status }: ContractApproval) => status === 'pending' || status === 'waiting'

/** Who was asked to approve a contract, what they said, and the reader's own decision. */
export default function ApprovalsTab({ contract }: ContractTabProps) {
  const { userId, isAdmin, mayChange } = usePactora()
  const { query } = approvalsOfContract.useList(contract.id)
  const [isAsking, setAsking] = useState(false)
  const [passing, setPassing] = useState<ContractApproval>()
  const { date } = useNotation()

  const rows = query.data ?? []
  const open = rows.filter(isOpen)
  // Somebody who is still waiting for an earlier step gets no form, hence the narrower test than
  // isOpen.
  const own = open.find(({ approver_id, status }) => approver_id === userId && status === 'pending')
  const needsApproval = ['draft', 'negotiation', 'approved'].includes(contract.status)
  // The check for query.data matters: while the rows load, the list of open ones is empty too, and
  // asking would be offered although a request may be under way.
  const ask: Command = {
    id: 'contract.ask-approval',
    label: 'Ask for approval',
    icon: Stamp,
    available: Boolean(query.data) && mayChange(contract) && needsApproval && open.length === 0,
    run: () => setAsking(true),
  }
  // One open row that the reader asked for is enough, and admins need just any open row. The call
  // takes the contract's id, not that of a row.
  const withdraw: Command = {
    id: 'contract.withdraw-approval',
    label: 'Take back',
    icon: Undo2,
    available: open.some(({ requested_by }) => isAdmin || requested_by === userId),
    run: () => withdrawApproval(contract.id),
  }
  useCommands([ask, withdraw])

  // The form is keyed by the approval, so another approval starts with an empty comment and a
  // newly noted revision. Grouping keeps the order in which the rows come, and the first group is
  // taken for the current request: it alone carries the buttons and the plain title. Each group is
  // judged by the revision of its first row; if that differs from the contract's, its approvals
  // are marked as no longer counting.
  return (
    <div className="flex max-w-3xl flex-col gap-6">
      {own && (
        <DecisionForm key={own.id} approval={own} contract={contract} onDelegate={setPassing} />
      )}
      <QueryView
        query={query}
        failure="The approvals could not be loaded."
        empty={
          <EmptyState
            icon={Stamp}
            title="Nobody was asked yet"
            description="Have the contract approved as it stands, before it goes out to be signed."
            command={ask}
          />
        }
      >
        {(approvals) =>
          requestsOf(approvals).map((request, i) => (
            <Section
              key={request[0]!.request_id}
              title={i === 0 ? 'Approvals' : `Asked on ${date(request[0]!.created_at)}`}
              actions={
                i === 0 && (
                  <>
                    {withdraw.available && <CommandButton command={withdraw} size="sm" />}
                    {ask.available && <CommandButton command={ask} size="sm" />}
                  </>
                )
              }
            >
              <Request
                rows={request}
                isPast={request[0]!.revision !== contract.revision}
                onPassOn={setPassing}
              />
            </Section>
          ))
        }
      </QueryView>
      {isAsking && <AskDialog contract={contract} onClose={() => setAsking(false)} />}
      {passing && (
        <DelegateDialog
          approval={passing}
          contract={contract}
          onClose={() => setPassing(undefined)}
        />
      )}
    </div>
  )
}

interface RequestProps {
  rows: readonly ContractApproval[]
  /** The contract has changed since. */
  isPast: boolean
  onPassOn: (approval: ContractApproval) => void
}

/**
 * One request as a list of its approvers, with the step, dates and remarks of each.
 */
function Request({ rows, isPast, onPassOn }: RequestProps) {
  const { isAdmin } = usePactora()
  const colleagues = useColleagues()
  const person = usePeople(rows.flatMap((row) => [row.approver_id, row.delegated_to]))
  const { day, moment } = useNotation()
  // Step numbers appear once there is a second step: sequences 1, 1, 2 read “Step 1”, “Step 1”,
  // “Step 2”, while 1, 1 show none.
  const isRoute = rows.some(({ sequence }) => sequence > 1)
  // An empty list of colleagues says nothing about who left, as it may not have loaded, so nobody
  // is marked then. Afterwards a guest counts as gone, and so does a row without an approver.
  const hasLeft = (id: string | null) =>
    colleagues.length > 0 &&
    !colleagues.some(({ userId, role }) => userId === id && role !== 'guest')
  return (
    <>
      {isPast && rows.some(({ status }) => status === 'approved') && (
        <p className="text-muted-foreground">
          The contract has changed since: these decisions no longer count.
        </p>
      )}
      <ul className="divide-y rounded-lg border bg-card">
        {rows.map((row) => {
          const { id, approver_id, status, comments, decided_at, delegated_to, due_date } = row
          // Parts that don't apply come out as false or null and are filtered away, so the
          // separator stands only between real ones, as in “Step 2 · has left”. The due day
          // disappears once the row is decided.
          const details = [
            isRoute && `Step ${row.sequence}`,
            decided_at && moment(decided_at),
            delegated_to && `to ${person(delegated_to).name}`,
            isOpen(row) && due_date && `due ${day(due_date)}`,
            isOpen(row) && hasLeft(approver_id) && 'has left',
          ].filter(Boolean)
          // The hand-over button needs three things at once: an admin, an undecided row and an
          // approver who has left. For anybody still there, the approver passes it on from their
          // own form.
          return (
            <li key={id} className="flex flex-wrap items-center gap-x-4 gap-y-1 px-4 py-2.5">
              <div className="min-w-0 flex-1 basis-48">
                <p className="truncate font-medium">{person(approver_id).name}</p>
                {details.length > 0 && (
                  <p className="text-muted-foreground text-xs">{details.join(' · ')}</p>
                )}
                {comments && <p className="wrap-anywhere mt-1 whitespace-pre-wrap">{comments}</p>}
              </div>
              {isAdmin && isOpen(row) && hasLeft(approver_id) && (
                <Button variant="outline" size="sm" onClick={() => onPassOn(row)}>
                  <CornerUpRight aria-hidden /> Ask somebody else
                </Button>
              )}
              <ApprovalStatus status={status} />
            </li>
          )
        })}
      </ul>
    </>
  )
}
