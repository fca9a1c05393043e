import { useQuery } from '@tanstack/react-query'
import { CircleDollarSign, FilePlus2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  decisionSteps,
  isInFlight,
  type LoanStatus,
  loanTypeLabel,
} from '#lib/lending/loanStatus.ts'
import { computeLoanPipelineStats, stageEntry } from '#lib/lending/pipelineStats.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { NoRows } from '../kit/NoRows.tsx'
import { type BulkLoanAction, bulkLoanActions } from './bulkLoanActions.ts'
import { StageAgeBadge } from './LoanBadges.tsx'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import { LoanUpdatesBanner } from './LoanUpdatesBanner.tsx'
import {
  decideMany,
  decisionsOf,
  type LoanApplication,
  loansOf,
  useFinanceWorkspaceMembers,
  useLoanRights,
} from './loans.ts'
import { PipelineFigures } from './PipelineFigures.tsx'

const filters = [
  { value: 'all', label: 'All applications' },
  { value: 'open', label: 'In the pipeline' },
  { value: 'mine', label: 'Mine to review' },
  { value: 'own', label: 'My applications' },
] as const
type Filter = (typeof filters)[number]['value']

export function LoanList() {
  const { user } = useAuth()
  const { money } = useFinanceFormats()
  const { open } = useFrame()
  const workspaceId = useActiveCompany()?.workspace_id
  const rights = useLoanRights()
  const query = useQuery(loansOf(workspaceId))
  const decisions = useQuery(decisionsOf(workspaceId)).data
  const people = useFinanceWorkspaceMembers(workspaceId).data
  const [filter, setFilter] = useState<Filter>('all')
  const [search, setSearch] = useState('')
  const [bulk, setBulk] = useState<{ action: BulkLoanAction; loans: LoanApplication[] }>()
  const [note, setNote] = useState('')
  const loans = query.data ?? []
  const add: Command = {
    id: 'loan.add',
    label: 'New application',
    icon: FilePlus2,
    shortcut: 'n',
    available: rights.mayApply,
    run: () => open('loans/new'),
  }
  useCommands([add])

  const shown = loans.filter(
    (loan) =>
      (filter === 'all' ||
        (filter === 'open' && isInFlight(loan.status)) ||
        (filter === 'mine' && loan.assignee_id === user?.id && isInFlight(loan.status)) ||
        (filter === 'own' && loan.created_by === user?.id)) &&
      matchesSearch(search, [loan.legal_name, loan.trade_name, loan.contact_name]),
  )
  const stats = useMemo(
    () => computeLoanPipelineStats(query.data ?? [], decisions ?? []),
    [query.data, decisions],
  )
  const columns = useMemo<Column<LoanApplication>[]>(() => {
    const byLoan = Map.groupBy(decisions ?? [], (decision) => decision.loan_application_id)
    const age = (loan: LoanApplication) => {
      const entry = isInFlight(loan.status) && stageEntry(loan, byLoan.get(loan.id) ?? [])
      return entry ? Math.max(0, Math.floor((Date.now() - entry) / 86_400_000)) : undefined
    }
    const nameOf = (id: string | null) => people?.find(({ userId }) => userId === id)?.name
    return [
      {
        id: 'applicant',
        header: 'Applicant',
        sort: ({ legal_name, trade_name }) => legal_name || trade_name,
        cell: ({ legal_name, trade_name }) => legal_name || trade_name || 'Without a name yet',
      },
      {
        id: 'type',
        header: 'Loan',
        width: 150,
        sort: ({ loan_type }) => loanTypeLabel(loan_type),
        cell: ({ loan_type }) => loanTypeLabel(loan_type),
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 140,
        align: 'right',
        sort: ({ requested_amount }) => requested_amount,
        cell: ({ requested_amount, currency }) =>
          requested_amount === null ? '' : money(requested_amount, currency),
      },
      {
        id: 'status',
        header: 'Status',
        width: 150,
        sort: ({ status }) => status,
        cell: ({ status }) => <LoanStatusBadge status={status} />,
      },
      {
        id: 'age',
        header: 'In stage',
        width: 110,
        sort: age,
        cell: (loan) => (
          <StageAgeBadge days={age(loan)} isPaused={loan.status === 'additional_info'} />
        ),
      },
      {
        id: 'reviewer',
        header: 'Reviewer',
        width: 150,
        sort: ({ assignee_id }) => nameOf(assignee_id),
        cell: ({ assignee_id }) => nameOf(assignee_id),
      },
    ]
  }, [decisions, people, money])

  const mayTake = (loan: LoanApplication, { status }: BulkLoanAction) =>
    rights.mayDecide(loan) && decisionSteps[loan.status as LoanStatus]?.includes(status)
  const stuck = bulk ? bulk.loans.filter((loan) => !mayTake(loan, bulk.action)).length : 0
  const bulkCommands = (chosen: LoanApplication[]): Command[] =>
    bulkLoanActions.map((action) => ({
      id: `loan.bulk.${action.status}`,
      label: action.label,
      available: chosen.some((loan) => mayTake(loan, action)),
      run: () => setBulk({ action, loans: chosen }),
    }))

  return (
    <>
      <LoanUpdatesBanner
        applications={loans}
        decisions={decisions ?? []}
        workspaceId={workspaceId}
        onOpen={({ id }) => open(`loans/${id}`)}
      />
      {loans.length > 0 && (
        <>
          <PipelineFigures stats={stats} />
          <Toolbar>
            <SearchField label="Search applications" value={search} onValueChange={setSearch} />
            <Select
              aria-label="Applications shown"
              className="w-44"
              value={filter}
              options={[...filters]}
              onValueChange={setFilter}
            />
            {rights.mayApply && (
              <CommandButton command={add} size="sm" variant="default" className="ml-auto" />
            )}
          </Toolbar>
        </>
      )}
      <DataTable
        label="Loan applications"
        columns={columns}
        rows={query.data && shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`loans/${id}`)}
        selectionCommands={loans.some(rights.mayDecide) ? bulkCommands : undefined}
        empty={
          <NoRows
            icon={CircleDollarSign}
            name="loan applications"
            isFiltered={loans.length > 0}
            description="Apply for credit with your company's papers. Reviewers of your workspace decide about it."
            command={add}
          />
        }
      />
      {bulk && (
        <FormDialog
          title={`${bulk.action.label}: ${plural(bulk.loans.length, 'application')}`}
          description={
            stuck > 0
              ? `Of these, ${stuck} can’t take this step and will stay as before.`
              : undefined
          }
          submitLabel={bulk.action.label}
          size="sm"
          onSubmit={async () => {
            if (bulk.action.status === 'additional_info' && !note.trim()) {
              return { note: 'Say what is missing' }
            }
            await decideMany(bulk.loans, bulk.action, note)
            setNote('')
          }}
          onClose={() => setBulk(undefined)}
        >
          <Field
            label="Notes for the applicants"
            name="note"
            optional={bulk.action.status !== 'additional_info'}
          >
            <Textarea
              value={note}
              maxLength={5000}
              onChange={({ target }) => setNote(target.value)}
            />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
