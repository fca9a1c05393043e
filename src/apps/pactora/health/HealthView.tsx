/*
 * Judges the contracts of a workspace by their dates and shows the result, from the summary down
 * to single cards. Compact rows from the database become named fields, each is judged against
 * today, and the judged list is sorted with the lowest score first. The summary is taken from that
 * whole list, while the cards show a growing part of it. Judging happens in the browser, so a new
 * day changes the scores without another request.
 */
import { useQuery } from '@tanstack/react-query'
import { HeartPulse } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { localToday } from '#lib/day.ts'
import { usePactora } from '../parts/usePactora.ts'
import { ContractHealthCard, gradeLooks } from './ContractHealthCard.tsx'
import { type DatedContract, judgeContract, summarizeContractHealth } from './contractHealth.ts'
import { HealthScoreRing } from './HealthScoreRing.tsx'

/**
 * The database sends each contract as a bare array, so the meaning lies in the position. The order
 * here must match that of `contract_dates`.
 */
type Dates = [
  id: string,
  title: string,
  start: string | null,
  end: string | null,
  renews: boolean,
  notice: string | null,
]

const contractDates = (workspaceId: string | undefined) =>
  tableQuery<DatedContract[]>({
    key: ['pactora-contract-dates', workspaceId ?? null],
    tables: ['pactora_contracts'],
    enabled: Boolean(workspaceId),
    // The cast goes through `unknown`, so the compiler checks neither length nor order of the
    // rows. Naming the fields at once keeps the positions out of the rest of the code.
    read: async () => {
      const rows = await callDatabase('contract_dates', { p_workspace_id: workspaceId ?? '' })
      return (rows as unknown as Dates[]).map(([id, title, start, end, renews, notice]) => ({
        id,
        title,
        effective_date: start,
        expiration_date: end,
        auto_renew: renews,
        renewal_notice_date: notice,
      }))
    },
  })

/** So many cards at a time. */
const step = 50

/** Which of the contracts in force need somebody, the worst first. */
export default function HealthView() {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const { figure } = useNotation()
  const query = useQuery(contractDates(workspaceId))
  // Watches the contracts of this workspace for changes while the view is mounted.
  useLiveRows(['pactora_contracts'], 'workspace_id', workspaceId)
  // Grows by one step with each press: of 120 contracts it shows 50, then 100, then the full 120.
  const [shown, setShown] = useState(step)
  // Read again on each render but compared as text by the memo below, so the contracts are judged
  // anew only when the day or the data change.
  const today = localToday()
  const all = useMemo(() => {
    // A bare day is parsed as midnight UTC, so the hour of the visit has no part in the score.
    const now = Date.parse(today)
    // `map` builds a new array, so sorting in place leaves the cached query data alone. While
    // loading, the result stays undefined, which QueryView needs to tell waiting from empty.
    return query.data
      ?.map((contract) => judgeContract(contract, now))
      .sort((a, b) => a.overallScore - b.overallScore)
  }, [query.data, today])
  // Runs before the data are there, too, hence the empty list in place of undefined.
  const summary = useMemo(() => summarizeContractHealth(all ?? []), [all])
  // The largest grade count sets the full width of the bars: with 4 and 2 contracts they fill 1
  // and 0.5. The 1 in front prevents a division by zero when no grade has a contract.
  const most = Math.max(1, ...Object.values(summary.gradeDistribution))
  return (
    <QueryView
      query={{ data: all, error: query.error, refetch: query.refetch }}
      failure="The contracts could not be loaded."
      empty={
        <EmptyState
          icon={HeartPulse}
          title="No contracts in force"
          description="Contracts that were signed are judged here by their dates."
        />
      }
    >
      {(list) => (
        <>
          <FigureRow>
            <Figure label="Contracts in force" value={figure(summary.totalContracts)} />
            <Figure label="Healthy" value={figure(summary.healthyCount)} />
            <Figure label="Need a look" value={figure(summary.warningCount)} />
            <Figure label="Critical" value={figure(summary.criticalCount)} />
          </FigureRow>
          <div className="grid gap-3 @2xl/view:grid-cols-3">
            <Card className="flex flex-col items-center gap-2">
              <h2 className="self-start font-medium">Average</h2>
              <HealthScoreRing score={summary.avgScore} size={150} />
            </Card>
            <Card className="flex flex-col gap-2">
              <h2 className="font-medium">Grades</h2>
              <ul className="flex flex-col gap-1.5">
                {Object.entries(gradeLooks).map(([grade, { color }]) => {
                  // The rows follow gradeLooks, so a grade nobody has still appears, with 0 and an
                  // empty bar.
                  const count = summary.gradeDistribution[grade] ?? 0
                  return (
                    <li key={grade} className="flex items-center gap-2">
                      <span className="w-4 font-medium">{grade}</span>
                      <Bar fraction={count / most} color={color} className="flex-1" />
                      <span className="w-10 text-right tabular-nums">{figure(count)}</span>
                    </li>
                  )
                })}
              </ul>
            </Card>
            <Card className="flex flex-col gap-2">
              <h2 className="font-medium">Most frequent issues</h2>
              {summary.topIssues.length === 0 && (
                <p className="text-muted-foreground">Nothing needs you.</p>
              )}
              <ul className="flex flex-col gap-1.5">
                {summary.topIssues.map(({ factor, label, count }) => (
                  <li key={factor} className="flex justify-between gap-2">
                    {label}
                    <span className="text-muted-foreground tabular-nums">{figure(count)}</span>
                  </li>
                ))}
              </ul>
            </Card>
          </div>
          <ul className="flex flex-col gap-2">
            {list.slice(0, shown).map((health) => (
              <li key={health.contract.id}>
                <ContractHealthCard
                  health={health}
                  onOpen={() => open(`contracts/${health.contract.id}`)}
                />
              </li>
            ))}
          </ul>
          {list.length > shown && (
            <Button
              variant="outline"
              size="sm"
              className="shrink-0 self-center"
              onClick={() => setShown(shown + step)}
            >
              Show more
            </Button>
          )}
        </>
      )}
    </QueryView>
  )
}
