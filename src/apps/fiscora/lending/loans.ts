import { useQuery } from '@tanstack/react-query'
import { changeEach } from '#core/data/changeMany.ts'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { decisionSteps, type LoanStatus } from '#lib/lending/loanStatus.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { type Colleague, colleaguesOf } from '../security/members.ts'

export type LoanApplication = Row<'ledgra_loan_applications'>
export type LoanDecision = Row<'ledgra_loan_decisions'>

const loanTables = ['ledgra_loan_applications'] as const
const decisionTables = ['ledgra_loan_decisions', ...loanTables] as const

export const loansOf = (workspaceId: string | undefined) =>
  tableQuery<LoanApplication[]>({
    key: ['fiscora-loan-applications', workspaceId ?? null],
    tables: [...loanTables],
    enabled: workspaceId !== undefined,
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_loan_applications')
          .select()
          .eq('workspace_id', workspaceId!)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** One application by itself, in whichever workspace it lies: a letter's link may lead to another one. */
export const loanOf = (id: string) =>
  tableQuery({
    key: ['fiscora-loan-application', id],
    tables: [...loanTables],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_loan_applications')
          .select()
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

export const decisionsOf = (workspaceId: string | undefined) =>
  tableQuery<LoanDecision[]>({
    key: ['fiscora-loan-decisions', workspaceId ?? null],
    tables: [...decisionTables],
    enabled: workspaceId !== undefined,
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_loan_decisions')
          .select()
          .eq('workspace_id', workspaceId!)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

const byName = (people: Colleague) => people.toSorted((a, b) => a.name.localeCompare(b.name))

/** Everyone who could review an application of the workspace. */
export const useFinanceWorkspaceMembers = (workspaceId: string | undefined) =>
  useQuery({ ...colleaguesOf(workspaceId), staleTime: 300_000, select: byName })

const useWorkspaceRole = (workspaceId: string | undefined) =>
  useWorkspace().workspaces.find(({ id }) => id === workspaceId)?.role

/** What the user is to the applications of the workspace. The database decides again. */
export function useLoanRights() {
  const { user } = useAuth()
  const workspaceId = useActiveCompany()?.workspace_id
  const role = useWorkspaceRole(workspaceId)
  const isAdmin = reaches(role, 'admin')
  const isApplicant = ({ created_by }: LoanApplication) => created_by === user?.id
  return {
    mayApply: reaches(role, 'editor'),
    mayAssign: isAdmin,
    isApplicant,
    mayDecide: (loan: LoanApplication) =>
      !isApplicant(loan) && (isAdmin || loan.assignee_id === user?.id),
  }
}

type LoanRights = ReturnType<typeof useLoanRights>

/** What can be decided about an application by this user. */
export const openDecisions = (loan: LoanApplication, { mayDecide }: LoanRights) =>
  mayDecide(loan) ? (decisionSteps[loan.status as LoanStatus] ?? []) : []

type SavedLoan = RowChange<'ledgra_loan_applications'> & Pick<LoanApplication, 'workspace_id'>

export const useSaveLoanApplication = () => {
  const { user } = useAuth()
  return ({ id, workspace_id, ...values }: SavedLoan) =>
    write({
      run: async () => {
        if (!user) throw new Error('Not authenticated')
        const rows = supabase.from('ledgra_loan_applications')
        if (!id) {
          const row = { ...values, workspace_id } as NewRow<'ledgra_loan_applications'>
          return dataOf(await rows.insert(row).select().single())!
        }
        const [saved] = dataOf(await rows.update(values).eq('id', id).select()) ?? []
        if (!saved) {
          throw new BackendError('refused', 'This application is with its reviewers already.')
        }
        return saved
      },
      changes: loanTables,
    })
}

export const useSubmitLoanApplication = () => (id: string) =>
  write({
    run: () => callDatabase('ledgra_submit_loan', { p_id: id }),
    changes: loanTables,
    success: 'Loan application submitted',
  })

export const useWithdrawLoanApplication = () => (id: string) =>
  write({
    run: () => callDatabase('ledgra_withdraw_loan', { p_id: id }),
    changes: loanTables,
    success: 'Application withdrawn',
  })

export const useAssignLoanReviewer =
  () =>
  ({ id, assigneeId }: { id: string; assigneeId: string | null }) =>
    write({
      run: () =>
        callDatabase('ledgra_assign_loan', {
          p_id: id,
          ...(assigneeId && { p_assignee_id: assigneeId }),
        }),
      changes: loanTables,
      success: assigneeId ? 'Reviewer assigned' : 'Assignment cleared',
    })

interface NewLoanDecision {
  loan_application_id: string
  workspace_id: string
  /** What the reviewer saw: an application that moved on meanwhile isn't decided about. */
  from_status: string
  to_status: LoanStatus
  notes: string | null
}

const decide = (decision: NewLoanDecision) =>
  callDatabase('ledgra_decide_loan', {
    p_id: decision.loan_application_id,
    p_from: decision.from_status,
    p_to: decision.to_status,
    ...(decision.notes && { p_notes: decision.notes }),
  })

export const useRecordLoanDecision = () => (decision: NewLoanDecision) =>
  write({
    run: () => decide(decision),
    changes: decisionTables,
    success: 'Decision recorded',
  })

/** One decision about many applications, each for itself: `done` says what it makes of them, as in "approved". */
export const decideMany = (
  loans: readonly LoanApplication[],
  { status: to_status, done }: { status: LoanStatus; done: string },
  note: string,
) =>
  changeEach({
    items: loans,
    noun: 'application',
    done,
    nameOf: ({ legal_name, trade_name }) => legal_name || trade_name,
    run: ({ id, workspace_id, status }) =>
      decide({
        loan_application_id: id,
        workspace_id,
        from_status: status,
        to_status,
        notes: note.trim() || null,
      }),
    changes: decisionTables,
  })

export const deleteDraft = (id: string) =>
  write({
    run: async () => {
      const gone = dataOf(
        await supabase.from('ledgra_loan_applications').delete().eq('id', id).select('id'),
      )
      if (!gone?.length) throw new BackendError('refused', 'Only your own drafts can be deleted.')
    },
    changes: loanTables,
    success: 'Draft deleted',
  })
