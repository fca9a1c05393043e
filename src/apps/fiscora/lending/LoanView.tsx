import { Pencil, Undo2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isInFlight, loanTypeLabel } from '#lib/lending/loanStatus.ts'
import { stageEntry } from '#lib/lending/pipelineStats.ts'
import { loanFigures } from '#lib/lending/validateLoan.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { useConfirm } from '../kit/useConfirm.ts'
import { DecisionPanel } from './DecisionPanel.tsx'
import { LoanSummaryCard, StageAgeBadge, SubmittedAgeBadge } from './LoanBadges.tsx'
import { LoanDetailRow } from './LoanDetailRow.tsx'
import { LoanHistory } from './LoanHistory.tsx'
import { LoanPapers } from './LoanPapers.tsx'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import {
  type LoanApplication,
  type LoanDecision,
  openDecisions,
  useAssignLoanReviewer,
  useFinanceWorkspaceMembers,
  useLoanRights,
  useWithdrawLoanApplication,
} from './loans.ts'
import { withdrawal } from './withdrawal.ts'

const Facts = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="rounded-lg border bg-card p-4">
    <h3 className="mb-1 font-semibold">{title}</h3>
    <dl className="divide-y">{children}</dl>
  </section>
)

interface LoanViewProps {
  loan: LoanApplication
  decisions: readonly LoanDecision[]
}

/** An application as its reviewers judge it, and as its applicant follows it. */
export function LoanView({ loan, decisions }: LoanViewProps) {
  const { money } = useFinanceFormats()
  const { open } = useFrame()
  const confirm = useConfirm()
  const rights = useLoanRights()
  const withdraw = useWithdrawLoanApplication()
  const assign = useAssignLoanReviewer()
  const people = useFinanceWorkspaceMembers(loan.workspace_id).data ?? []
  const isMine = rights.isApplicant(loan)
  const steps = openDecisions(loan, rights)
  const entry = stageEntry(loan, decisions)
  const days = entry && Math.max(0, Math.floor((Date.now() - entry) / 86_400_000))
  const amount = (value: number | null) => (value === null ? null : money(value, loan.currency))
  const reviewers = people.filter(
    ({ userId, place }) => place !== 'guest' && userId !== loan.created_by,
  )
  const reviewer = people.find(({ userId }) => userId === loan.assignee_id)
  const title = loan.legal_name || loan.trade_name || 'Loan application'

  const commands: Command[] = [
    {
      id: `loan.edit.${loan.id}`,
      label: 'Edit and submit again',
      icon: Pencil,
      available: isMine && loan.status === 'withdrawn',
      run: () => open(`loans/${loan.id}/edit`),
    },
    {
      id: `loan.withdraw.${loan.id}`,
      label: 'Withdraw',
      icon: Undo2,
      available: isMine && loan.status !== 'rejected' && loan.status !== 'withdrawn',
      run: async () => {
        if (await confirm(withdrawal)) await withdraw(loan.id)
      },
    },
  ]
  return (
    <>
      <RecordHead
        title={title}
        status={
          <>
            <LoanStatusBadge status={loan.status} />
            {loan.submitted_at && isInFlight(loan.status) && (
              <SubmittedAgeBadge submittedAt={loan.submitted_at} />
            )}
          </>
        }
        back="All applications"
        onBack={() => open('loans')}
      >
        {commands.map(
          (command) =>
            command.available && <CommandButton key={command.id} command={command} size="sm" />,
        )}
      </RecordHead>
      <FigureRow>
        <LoanSummaryCard label="Requested" value={amount(loan.requested_amount) ?? '—'} />
        <LoanSummaryCard
          label={loanTypeLabel(loan.loan_type)}
          value={loan.term_months ? plural(loan.term_months, 'month') : '—'}
        />
        <LoanSummaryCard
          label="Left in an average month"
          value={amount((loan.monthly_revenue ?? 0) - (loan.monthly_expenses ?? 0)) ?? '—'}
          tone={(loan.monthly_revenue ?? 0) < (loan.monthly_expenses ?? 0) ? 'red' : 'emerald'}
        />
        <LoanSummaryCard label="Existing debt" value={amount(loan.existing_debt) ?? '—'} />
      </FigureRow>
      <div className="grid shrink-0 items-start gap-4 lg:grid-cols-[minmax(0,1fr)_20rem]">
        <div className="grid gap-4">
          {loan.purpose && (
            <Facts title="Request">
              <LoanDetailRow label="What it is for" value={loan.purpose} isMultiline />
            </Facts>
          )}
          <div className="grid items-start gap-4 xl:grid-cols-2">
            <Facts title="Company">
              <LoanDetailRow label="Legal name" value={loan.legal_name} />
              <LoanDetailRow label="Trade name" value={loan.trade_name} />
              <LoanDetailRow label="Registration number" value={loan.registration_number} />
              <LoanDetailRow label="Country" value={loan.country} />
              <LoanDetailRow label="Industry" value={loan.industry} />
              <LoanDetailRow label="Employees" value={loan.employee_count} />
              <LoanDetailRow label="Website" value={loan.website} isLink />
            </Facts>
            <Facts title="Financials">
              {loanFigures.map(([key, label]) => (
                <LoanDetailRow key={key} label={label} value={amount(loan[key])} />
              ))}
            </Facts>
            <Facts title="Contact person">
              <LoanDetailRow label="Name" value={loan.contact_name} />
              <LoanDetailRow label="Title" value={loan.contact_title} />
              <LoanDetailRow label="E-mail" value={loan.contact_email} />
              <LoanDetailRow label="Phone" value={loan.contact_phone} />
            </Facts>
            <section className="grid gap-3 rounded-lg border bg-card p-4">
              <h3 className="font-semibold">Papers</h3>
              <LoanPapers loan={loan} />
              {!Array.isArray(loan.papers) || loan.papers.length === 0 ? (
                <p className="text-muted-foreground">None came with this application.</p>
              ) : null}
            </section>
          </div>
        </div>
        <div className="grid gap-4">
          {isMine && isInFlight(loan.status) && (
            <Notice title="With the reviewers">
              {reviewer
                ? `${reviewer.name} looks after it.`
                : reviewers.length > 0
                  ? 'You will be told here and by e-mail as soon as something is decided.'
                  : 'Nobody else is in your workspace yet. Invite someone who can review it.'}
            </Notice>
          )}
          {steps.length > 0 && <DecisionPanel loan={loan} steps={steps} />}
          <section className="grid gap-3 rounded-lg border bg-card p-4">
            <div className="flex items-center justify-between gap-2">
              <h3 className="font-semibold">Reviewer</h3>
              <StageAgeBadge days={days} isPaused={loan.status === 'additional_info'} />
            </div>
            {rights.mayAssign && reviewers.length > 0 ? (
              <Select
                aria-label="Reviewer"
                value={loan.assignee_id ?? ''}
                options={[
                  { value: '', label: 'Nobody yet' },
                  ...reviewers.map(({ userId, name }) => ({ value: userId, label: name })),
                ]}
                onValueChange={(id) => void assign({ id: loan.id, assigneeId: id || null })}
              />
            ) : (
              <p className="text-muted-foreground">{reviewer?.name ?? 'Nobody yet'}</p>
            )}
          </section>
          <LoanHistory loan={loan} decisions={decisions} />
        </div>
      </div>
    </>
  )
}
