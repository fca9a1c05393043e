import { ChartPie } from 'lucide-react'
import { useMemo } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { capTableProblems } from '#lib/equity/capTableProblems.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { type Capital, hasNoHolders } from '../parts/useCapTable.ts'
import { useRounds } from '../records/rounds.ts'
import type { CapTableViewProps } from './capTableView.ts'
import { KeyFigures } from './KeyFigures.tsx'
import { LatestTransactions } from './LatestTransactions.tsx'
import { OverviewSkeleton } from './OverviewSkeleton.tsx'
import { OwnershipSection } from './OwnershipSection.tsx'
import { RoundsSection } from './RoundsSection.tsx'

/** Who owns the company, how it got there, and what moved last. */
export function Overview(props: CapTableViewProps) {
  const { companyId, canEdit } = useEquity()
  const rounds = useRounds(companyId).query
  // Oldest first; a round without a date is still to come.
  const story = useMemo(
    () => rounds.data?.filter((round) => !round.archived_at).toReversed(),
    [rounds.data],
  )
  const isSettled = story !== undefined || rounds.error !== null
  return (
    <QueryView
      query={{ ...props.capital, data: isSettled ? props.capital.data : undefined }}
      loading={<OverviewSkeleton />}
      failure="The cap table could not be loaded."
      isEmpty={hasNoHolders}
      empty={
        <EmptyState
          icon={ChartPie}
          {...(canEdit
            ? {
                title: 'Who owns the company?',
                description:
                  'Add the founders with their shares. Percentages, charts and rounds follow from there.',
                actionLabel: 'Add the founders',
                onAction: () => runOffered('anywhere.shareholder.add'),
              }
            : {
                title: 'No shareholders yet',
                description: 'Who owns the company stands here once its shares are entered.',
              })}
        />
      }
    >
      {(capital) => (
        <>
          <Problems capital={capital} />
          <KeyFigures capital={capital} rounds={story} />
          <OwnershipSection {...props} capital={capital} />
          <RoundsSection rounds={story} query={rounds} />
          <LatestTransactions />
        </>
      )}
    </QueryView>
  )
}

/** Figures that contradict each other are said before anyone relies on them. */
function Problems({ capital }: { capital: Capital }) {
  const problems = useMemo(() => capTableProblems(capital), [capital])
  if (problems.length === 0) return null
  return (
    <Notice tone="warning" title="Issued and held shares differ">
      {problems.map(({ shareClassId, message }) => (
        <p key={shareClassId}>{message}</p>
      ))}
    </Notice>
  )
}
