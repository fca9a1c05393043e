import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesColumn, FileSpreadsheet } from 'lucide-react'
import { useMemo } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { buildLoanDecisionsCsv } from '#lib/lending/loanDecisionsCsv.ts'
import { computeLoanPipelineStats } from '#lib/lending/pipelineStats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { combineQueries } from '../reports/kit/combineQueries.ts'
import { StageAgeBadge } from './LoanBadges.tsx'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import {
  decisionsOf,
  type LoanApplication,
  type LoanDecision,
  loansOf,
  useFinanceWorkspaceMembers,
} from './loans.ts'
import { PipelineFigures } from './PipelineFigures.tsx'

/** How applications move: what reached each stage, how long it stayed, and what waits too long. */
export default function PipelinePage() {
  const workspaceId = useActiveCompany()?.workspace_id
  const loans = useQuery(loansOf(workspaceId))
  const decisions = useQuery(decisionsOf(workspaceId))
  const query = combineQueries([loans, decisions], (...read) => read)
  return (
    <QueryView query={query} isEmpty={() => false} failure="The pipeline could not be loaded.">
      {([applications, made]) => <Pipeline loans={applications} decisions={made} />}
    </QueryView>
  )
}

/** Of the applications that wait too long, in the list below the stages. */
const mostShown = 50

interface PipelineProps {
  loans: readonly LoanApplication[]
  decisions: readonly LoanDecision[]
}

function Pipeline({ loans, decisions }: PipelineProps) {
  const { open } = useFrame()
  const people = useFinanceWorkspaceMembers(useActiveCompany()?.workspace_id).data ?? []
  const stats = useMemo(() => computeLoanPipelineStats(loans, decisions), [loans, decisions])
  const most = Math.max(1, ...stats.stages.map(({ count }) => count))
  if (loans.every(({ submitted_at }) => submitted_at === null)) {
    return (
      <EmptyState
        icon={ChartNoAxesColumn}
        title="Nothing in the pipeline yet"
        description="Once applications are submitted, you see here how they move."
        actionLabel="Open applications"
        onAction={() => open('loans')}
      />
    )
  }
  const save: Command = {
    id: 'loan.csv',
    label: 'Export decisions',
    icon: FileSpreadsheet,
    available: decisions.length > 0,
    run: () => {
      const names = new Map(people.map(({ userId, name }) => [userId, name]))
      saveTextFile('loan-decisions.csv', buildLoanDecisionsCsv(decisions, loans, names, names))
    },
  }
  return (
    <>
      <PipelineFigures stats={stats} />
      <Section title="Stages" actions={<CommandButton command={save} size="sm" />}>
        <table className="w-full rounded-lg border bg-card">
          <thead className="text-muted-foreground text-xs">
            <tr className="[&>th]:h-9 [&>th]:px-4 [&>th]:font-medium">
              <th scope="col" className="w-48 text-left">
                Stage
              </th>
              <th scope="col" className="text-left">
                Applications that reached it
              </th>
              <th scope="col" className="w-44 text-right">
                Median days there
              </th>
            </tr>
          </thead>
          <tbody>
            {stats.stages.map(({ status, label, count, medianDays }) => (
              <tr key={status} className="border-t [&>td]:px-4">
                <th scope="row" className="h-10 px-4 text-left font-normal">
                  {label}
                </th>
                <td>
                  <span className="flex items-center gap-3 tabular-nums">
                    <span className="w-8 text-right">{count}</span>
                    <Bar fraction={count / most} />
                  </span>
                </td>
                <td className="text-right tabular-nums">
                  {medianDays === null ? '—' : writeFigure(medianDays, 1)}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </Section>
      {stats.slaBreaches.length > 0 && (
        <Section
          title="Waiting too long"
          description={`More than ${stats.slaThresholdDays} days without a decision.`}
        >
          <ul className="divide-y rounded-lg border bg-card">
            {stats.slaBreaches
              .slice(0, mostShown)
              .map(({ id, legal_name, trade_name, status, daysInStage }) => (
                <li key={id}>
                  <button
                    type="button"
                    onClick={() => open(`loans/${id}`)}
                    className="flex h-10 w-full items-center gap-4 px-4 text-left hover:bg-accent focus-visible:-outline-offset-2"
                  >
                    <span className="min-w-0 flex-1 truncate font-medium">
                      {legal_name || trade_name || 'Application'}
                    </span>
                    <LoanStatusBadge status={status} />
                    <StageAgeBadge days={Math.floor(daysInStage)} />
                  </button>
                </li>
              ))}
          </ul>
          {stats.slaBreaches.length > mostShown && (
            <p className="text-muted-foreground">
              And {counted(stats.slaBreaches.length - mostShown, 'other')} that wait less long.
            </p>
          )}
        </Section>
      )}
    </>
  )
}
