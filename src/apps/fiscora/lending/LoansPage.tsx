import { useQuery } from '@tanstack/react-query'
import { FileQuestion } from 'lucide-react'
import { useEffect } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isEditableLoan } from '#lib/lending/loanStatus.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useCompanies } from '../frame/useCompanies.ts'
import { LoanEditor } from './LoanEditor.tsx'
import { LoanList } from './LoanList.tsx'
import { LoanView } from './LoanView.tsx'
import { decisionsOf, loanOf, useLoanRights } from './loans.ts'

const live = ['ledgra_loan_applications', 'ledgra_loan_decisions'] as const

/** The applications, or the one that the address names: its form while it is with the applicant. */
export default function LoansPage() {
  const { detail } = useFrame()
  const { activeCompany } = useCompanies()
  const [id, mode] = detail.split('/')
  useLiveRows(live, 'workspace_id', activeCompany?.workspace_id)
  if (!id) return <LoanList />
  return id === 'new' ? <LoanEditor /> : <OneLoan key={id} id={id} isEdited={mode === 'edit'} />
}

function OneLoan({ id, isEdited }: { id: string; isEdited: boolean }) {
  const { open } = useFrame()
  const { companies, activeCompany } = useCompanies()
  const { setCompanyId } = useCompanyContext()
  const { isApplicant } = useLoanRights()
  const query = useQuery(loanOf(id))
  const workspaceId = query.data?.workspace_id
  const decisions = useQuery(decisionsOf(workspaceId))

  // A letter may lead to an application of another workspace than the one whose books are open.
  const home = companies.find(({ workspace_id }) => workspace_id === workspaceId)?.id
  const isElsewhere = workspaceId !== undefined && activeCompany?.workspace_id !== workspaceId
  useEffect(() => {
    if (isElsewhere && home) setCompanyId(home)
  }, [isElsewhere, home, setCompanyId])

  return (
    <QueryView query={query} isEmpty={() => false} failure="The application could not be loaded.">
      {(loan) => {
        if (!loan) {
          return (
            <EmptyState
              icon={FileQuestion}
              title="This application isn't here"
              description="It was deleted, or it isn't yours to see."
              actionLabel="All applications"
              onAction={() => open('loans')}
            />
          )
        }
        const own = decisions.data?.filter(({ loan_application_id }) => loan_application_id === id)
        const isForm = isApplicant(loan) && isEditableLoan(loan.status)
        if (isForm && (isEdited || loan.status !== 'withdrawn')) {
          const question =
            loan.status === 'additional_info'
              ? own?.find(({ to_status }) => to_status === 'additional_info')
              : undefined
          return <LoanEditor loan={loan} question={question} />
        }
        return <LoanView loan={loan} decisions={own ?? []} />
      }}
    </QueryView>
  )
}
