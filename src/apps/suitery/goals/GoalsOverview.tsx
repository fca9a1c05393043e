/*
 * Draws a short section of goals: a title with counts, the first few cards, and a way to the full
 * list when there are more. The goals and their query come from the parent, while useGoalPlace
 * supplies what the reader may do and is handed on to the cards and the dialog. The only local
 * state is whether the dialog for a new goal is open; the New button and the empty state both set
 * it.
 */
import { Plus, Target } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Goal, useGoals } from '../records/goals.ts'
import { GoalCard } from './GoalCard.tsx'
import { GoalDialog } from './GoalDialog.tsx'
import { useGoalPlace } from './useGoalPlace.ts'

interface GoalsOverviewProps {
  goals: readonly Goal[]
  query: ReturnType<typeof useGoals>['query']
  /**
   * With the default of 3 and five goals, three cards appear and the button reads "View all 5
   * objectives"; with exactly three goals there is no button.
   */
  maxItems?: number
}

/** The first objectives, and how many are done or in trouble. */
export function GoalsOverview({ goals, query, maxItems = 3 }: GoalsOverviewProps) {
  const place = useGoalPlace()
  const { open } = useFrame()
  const [isAdding, setAdding] = useState(false)
  // Counts run over all goals passed in, not just the cards shown, so a badge may include a goal
  // that the limit cuts off.
  const count = (status: string) => goals.filter((goal) => goal.status === status).length
  const [done, atRisk] = [count('completed'), count('at_risk')]
  // QueryView is told that the result is never empty, because the empty state is drawn inside it,
  // where its wording and action can depend on canCreate.
  return (
    <Section
      title={
        <span className="flex items-center gap-2">
          Goals & OKRs
          {done > 0 && <Badge tone="success">{done} done</Badge>}
          {atRisk > 0 && <Badge tone="warning">{atRisk} at risk</Badge>}
        </span>
      }
      actions={
        place.canCreate && (
          <Button variant="outline" size="sm" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New
          </Button>
        )
      }
    >
      <QueryView query={query} isEmpty={() => false} failure="The goals could not be loaded.">
        {() => (
          <div className="flex flex-col gap-3">
            {goals.slice(0, maxItems).map((goal) => (
              <GoalCard key={goal.id} goal={goal} place={place} />
            ))}
            {goals.length > maxItems && (
              <Button variant="ghost" onClick={() => open('goals/list')}>
                View all {goals.length} objectives
              </Button>
            )}
            {goals.length === 0 && (
              <EmptyState
                icon={Target}
                title="No Goals Yet"
                description={
                  place.canCreate
                    ? 'Set objectives and key results to align your organization'
                    : 'No goals have been set yet'
                }
                actionLabel={place.canCreate ? 'Create Objective' : undefined}
                onAction={() => setAdding(true)}
              />
            )}
          </div>
        )}
      </QueryView>
      {isAdding && <GoalDialog place={place} onClose={() => setAdding(false)} />}
    </Section>
  )
}
