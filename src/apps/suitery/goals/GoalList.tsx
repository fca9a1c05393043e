/*
 * Lists the objectives of the chosen cycle, with their overall health above them, and opens the
 * dialog for a new one. The goals come from useGoalPlace, and the same place object is passed to
 * the cycle selector, the cards and the dialog, so that they all act on one selection. Whether the
 * dialog is open, the notice is dismissed and the whole list is shown is local state, which is
 * lost when the page unmounts. GoalHealth condenses the goals into one score and four percentages.
 */
import { Plus, Target } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { computeGoalHealth, isStale, withKeyResults } from '#lib/organizations/goals.ts'
import { plural } from '#lib/text.ts'
import { CycleSelector } from './CycleSelector.tsx'
import { GoalCard } from './GoalCard.tsx'
import { GoalDialog } from './GoalDialog.tsx'
import { type GoalPlace, useGoalPlace } from './useGoalPlace.ts'

/** The objectives of a cycle, each with its key results. */
export default function GoalList() {
  const place = useGoalPlace()
  // The chosen cycle narrows goals but not allGoals. When only the first is empty, the page offers
  // to show all cycles; when both are, it says that there are no goals yet.
  const { goals, allGoals, query, canCreate, selectedCycle, selectCycle } = place
  const [isAdding, setAdding] = useState(false)
  // Holds until the page is mounted again, even if the cycle changes or more goals become stale.
  const [isDismissed, setDismissed] = useState(false)
  // How many objectives are drawn at most. Of 60, the first 50 appear with a button below them;
  // the button sets Infinity, which slice accepts and no length exceeds, so all 60 appear and the
  // button goes.
  const [shown, setShown] = useState(50)
  // Counted over the whole selection and not just the cards drawn, so the number stays the same
  // when the rest of the list is shown.
  const stale = withKeyResults(goals).filter((goal) => isStale(goal, new Date())).length
  return (
    <>
      <Toolbar>
        <CycleSelector place={place} />
        {canCreate && (
          <Button className="ml-auto" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> New objective
          </Button>
        )}
      </Toolbar>
      {stale > 0 && !isDismissed && (
        <Notice
          tone="warning"
          actions={
            <Button variant="ghost" size="sm" onClick={() => setDismissed(true)}>
              Dismiss
            </Button>
          }
        >
          <strong>{stale}</strong> goal{stale === 1 ? '' : 's'} need check-ins (no update in 7+
          days)
        </Notice>
      )}
      <QueryView query={query} isEmpty={() => false} failure="The goals could not be loaded.">
        {() =>
          goals.length === 0 && allGoals.length > 0 ? (
            <EmptyState
              icon={Target}
              title={`No goals in ${selectedCycle?.name}`}
              description={`${plural(allGoals.length, 'objective')} ${allGoals.length === 1 ? 'stands' : 'stand'} outside this cycle.`}
              actionLabel="Show all cycles"
              onAction={() => selectCycle('')}
              secondaryAction={
                canCreate ? { label: 'New objective', onClick: () => setAdding(true) } : undefined
              }
            />
          ) : goals.length === 0 ? (
            <EmptyState
              icon={Target}
              title="No Goals Yet"
              description={
                canCreate
                  ? 'Set objectives and key results to align your organization'
                  : 'No goals have been set yet'
              }
              actionLabel={canCreate ? 'Create Objective' : undefined}
              onAction={() => setAdding(true)}
            />
          ) : (
            <div className="flex flex-col gap-4">
              <GoalHealth place={place} />
              {goals.slice(0, shown).map((goal) => (
                <GoalCard key={goal.id} goal={goal} place={place} />
              ))}
              {goals.length > shown && (
                <Button
                  variant="outline"
                  className="self-center"
                  onClick={() => setShown(Infinity)}
                >
                  Show all {goals.length} objectives
                </Button>
              )}
            </div>
          )
        }
      </QueryView>
      {isAdding && <GoalDialog place={place} onClose={() => setAdding(false)} />}
    </>
  )
}

/**
 * The bands are tested from the top and include their lower limit: 80 is success, 79 is warning,
 * 59 is the mix of the two colours and 39 is destructive. Testing for 40 first would catch the
 * higher scores too.
 */
const colorOf = (score: number) =>
  score >= 80
    ? 'var(--success)'
    : score >= 60
      ? 'var(--warning)'
      : score >= 40
        ? 'color-mix(in srgb, var(--warning), var(--destructive))'
        : 'var(--destructive)'

/** How the goals are doing as a whole; those that are still open are expected to check in each week. */
function GoalHealth({ place: { goals } }: { place: GoalPlace }) {
  // Finished and cancelled goals are left out because no check-in is expected of them; counting
  // them would push the check-in rate down.
  const open = withKeyResults(goals).filter(
    ({ status }) => status !== 'completed' && status !== 'cancelled',
  )
  // One moment for the whole count, so that all goals are measured against the same time.
  const now = new Date()
  // The check-in date is tested as well, so a goal that has never checked in does not count as
  // fresh, whatever isStale says of it.
  const fresh = open.filter((goal) => goal.last_checkin_at && !isStale(goal, now)).length
  // Receives all the goals, but check-in counts of the open ones only: with 10 goals, 8 of them
  // open and 6 of those fresh, it is given 6 and 8.
  const health = computeGoalHealth(goals, fresh, open.length)
  // The const assertion keeps each entry a pair of label and number; without it the value could be
  // a string to the compiler and the division for the bar would not type-check. The values are
  // percentages, so 45 is written as 45% and drawn as 0.45.
  const parts = [
    ['Completed', health.goalCompletionRate],
    ['Progress', health.avgProgress],
    ['Check-ins', health.checkinFrequency],
    ['At risk', health.atRiskPercentage],
  ] as const
  return (
    <Card className="flex flex-wrap items-center gap-6">
      <Ring
        label={`Health: ${health.score}`}
        fraction={health.score / 100}
        size={84}
        strokeWidth={6}
        color={colorOf(health.score)}
      >
        <span className="flex flex-col items-center">
          <span className="text-xl" style={{ color: colorOf(health.score) }}>
            {health.score}
          </span>
          <span className="font-normal text-2xs text-muted-foreground uppercase">Health</span>
        </span>
      </Ring>
      <dl className="grid min-w-60 flex-1 grid-cols-4 gap-4 max-sm:grid-cols-2">
        {parts.map(([label, value]) => (
          <div key={label}>
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="font-semibold tabular-nums">{open.length ? `${value}%` : '—'}</dd>
            <Bar fraction={value / 100} className="mt-1" />
          </div>
        ))}
      </dl>
    </Card>
  )
}
