/*
 * Draws objectives with their key results as a tree, under a line of totals, and lists which goals
 * block others. One `useGoalPlace` result feeds the whole view: the cycle selector changes it, the
 * tree is drawn from its `goals`, and the dependency section works from its `allGoals`. Grouping
 * happens in the browser on the goals already loaded and concerns the objectives, while key
 * results stay under their parent. If there are no goals, an empty state takes the place of the
 * totals, the tree and the dependencies.
 */
import { Network, Target, Trash } from 'lucide-react'
import { useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { alignmentAverage } from '#lib/organizations/goals.ts'
import { plural } from '#lib/text.ts'
import { addDependency, dependencyRecords, type Goal } from '../records/goals.ts'
import { CycleSelector } from './CycleSelector.tsx'
import { GoalProgressBar } from './GoalProgress.tsx'
import { goalStatuses, lookOfStatus } from './goalLooks.ts'
import { type GoalPlace, useGoalPlace } from './useGoalPlace.ts'

type GroupBy = 'none' | 'team' | 'status'
const groupings = [
  { value: 'none' as const, label: 'All' },
  { value: 'team' as const, label: 'By team' },
  { value: 'status' as const, label: 'By status' },
]
/**
 * Sets both the order of the groups and which of them exist: a goal with a status that is not
 * listed here would appear in no group under "By status". A new status therefore has to be added
 * here as well as in `goalStatuses`.
 */
const statusOrder = ['in_progress', 'at_risk', 'not_started', 'completed', 'cancelled'] as const

/**
 * Splits the top-level goals into sections. Their key results are not looked at, so a completed
 * key result of an objective at risk is found under the objective's status. Groups without goals
 * are left out, and within a group the goals keep the order they came in.
 */
function groupsOf(goals: readonly Goal[], by: GroupBy) {
  if (by === 'none') return [{ key: 'all', label: '', icon: '', goals }]
  if (by === 'status') {
    // Returning an empty array from `flatMap` drops a status that no goal has, which filters and
    // maps in one pass.
    return statusOrder.flatMap((status) => {
      const own = goals.filter((goal) => goal.status === status)
      return own.length
        ? [{ key: status, label: goalStatuses[status].label, icon: '', goals: own }]
        : []
    })
  }
  // A goal counts as having a team just when the `team` record is there. With a `team_id` but no
  // record there would be no name for the heading, so such a goal joins those without a team.
  const teams = Map.groupBy(goals, ({ team, team_id }) => (team ? team_id : null))
  const without = teams.get(null) ?? []
  return [
    ...[...teams].flatMap(([id, own]) =>
      id
        ? [{ key: id, label: own[0]!.team!.name, icon: own[0]!.team!.icon || '👥', goals: own }]
        : [],
    ),
    ...(without.length ? [{ key: 'none', label: 'No Team', icon: '📋', goals: without }] : []),
  ]
}

/** How objectives and key results hang together, and which wait for others. */
export default function GoalAlignment() {
  const place = useGoalPlace()
  const { goals, state } = place
  const [groupBy, setGroupBy] = useState<GroupBy>('none')
  // The totals for "done" and "at risk" are counted over these key results, not over the
  // objectives. Two objectives with three key results each give six here.
  const results = goals.flatMap((goal) => goal.key_results)
  const count = (status: string) => results.filter((result) => result.status === status).length
  return (
    <>
      <Toolbar>
        <CycleSelector place={place} />
        <SegmentedControl
          label="Grouping"
          options={groupings}
          value={groupBy}
          onValueChange={setGroupBy}
        />
      </Toolbar>
      <QueryView query={place.query} isEmpty={() => false} failure="The goals could not be loaded.">
        {() =>
          goals.length === 0 ? (
            <EmptyState icon={Network} title="No objectives to display in tree view" />
          ) : (
            <>
              <Card className="flex flex-wrap gap-x-4 gap-y-1">
                <strong className="font-medium">Alignment Overview</strong>
                <span>{plural(goals.length, 'objective')}</span>
                <span>{plural(results.length, 'key result')}</span>
                <span>{alignmentAverage(goals)}% avg</span>
                {count('completed') > 0 && (
                  <span className="text-success">{count('completed')} KRs done</span>
                )}
                {count('at_risk') > 0 && (
                  <span className="text-warning">{count('at_risk')} at risk</span>
                )}
              </Card>
              {groupsOf(goals, groupBy).map((group) => (
                <section key={group.key} className="flex flex-col gap-4">
                  {group.label && (
                    <h2 className="font-medium text-muted-foreground text-xs uppercase">
                      {group.icon} {group.label} ({group.goals.length})
                    </h2>
                  )}
                  {group.goals.map((goal) => (
                    <div key={goal.id}>
                      <Node goal={goal} state={state} />
                      {goal.key_results.map((result, i) => (
                        <div key={result.id} className="relative pt-2 pl-8">
                          <span
                            aria-hidden
                            className={`absolute top-0 left-3 w-px bg-border ${i === goal.key_results.length - 1 ? 'h-1/2' : 'h-full'}`}
                          />
                          <span
                            aria-hidden
                            className="absolute top-1/2 left-3 h-px w-4 bg-border"
                          />
                          <Node goal={result} state={state} />
                        </div>
                      ))}
                    </div>
                  ))}
                </section>
              ))}
              <Dependencies place={place} />
            </>
          )
        }
      </QueryView>
    </>
  )
}

/**
 * One row of the tree, used for objectives and key results alike. Both take their colour from the
 * status; an objective also shows the status icon, while a key result has a fixed target icon so
 * that the two levels can be told apart. The figures are tested against `null`, so a current value
 * of 0 is still shown, as in 0/10.
 */
function Node({ goal, state }: { goal: Goal; state: GoalPlace['state'] }) {
  const { icon: Icon, color } = lookOfStatus(goal.status)
  // Without an owner the person lookup is not made and no avatar is drawn.
  const owner = goal.owner_id ? state.personOf(goal.owner_id) : undefined
  return (
    <div
      className="flex items-center gap-3 rounded-lg border border-l-4 bg-card px-3 py-2"
      style={{ borderLeftColor: color }}
    >
      {goal.goal_type === 'objective' ? (
        <Icon aria-hidden className="size-4 shrink-0" style={{ color }} />
      ) : (
        <Target aria-hidden className="size-4 shrink-0" style={{ color }} />
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{goal.title}</span>
        {goal.current_value !== null && goal.target_value !== null && (
          <span className="text-muted-foreground text-xs tabular-nums">
            {goal.current_value}/{goal.target_value} {goal.unit}
          </span>
        )}
      </span>
      <span className="w-20 shrink-0 sm:w-40">
        <GoalProgressBar progress={goal.progress} status={goal.status} showLabel />
      </span>
      {owner && (
        <span title={owner.name}>
          <Avatar name={owner.name} src={owner.avatarUrl} className="size-6" />
        </span>
      )}
    </div>
  )
}

/** Which goals must come first. */
function Dependencies({ place }: { place: GoalPlace }) {
  // `allGoals` is used instead of the `goals` of the tree because a link may join a goal to one
  // that is not being displayed above.
  const { state, allGoals, canUpdate } = place
  const organizationId = state.organization?.id
  const { rows } = dependencyRecords.useList(organizationId)
  // Objectives and key results in one flat list, each objective followed by its own results, since
  // either kind can be at an end of a dependency.
  const all = allGoals.flatMap((goal) => [goal, ...goal.key_results])
  // The goals this user may update. They are the ones offered as the blocking side of a new link,
  // and an existing link shows its remove button when its source is among them. The waiting side
  // may be any goal in `all`.
  const own = all.filter(canUpdate)
  const [source, setSource] = useState<string | null>(null)
  const [target, setTarget] = useState<string | null>(null)
  // A link can name a goal that is not in the list; the fallback text keeps its row readable, and
  // removable when the source is an own goal.
  const titleOf = (id: string) => all.find((goal) => goal.id === id)?.title ?? 'A deleted goal'
  const options = (goals: readonly Goal[]) =>
    goals.map(({ id, title }) => ({ value: id, label: title }))
  // The section is left out when there is neither a link to show nor a goal to start one from.
  // This return has to stay below the hooks, which React needs to be called in the same order on
  // each render.
  if (rows.length === 0 && own.length === 0) return null
  return (
    <Section title="Dependencies" description="Which goal has to be reached before another.">
      <Card className="flex flex-col gap-2">
        {rows.map((link) => (
          <div key={link.id} className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate">
              {titleOf(link.source_goal_id)}
              <span className="text-muted-foreground"> {link.dependency_type} </span>
              {titleOf(link.target_goal_id)}
            </span>
            {own.some(({ id }) => id === link.source_goal_id) && (
              <IconButton
                icon={Trash}
                size="icon-sm"
                label={`Remove the dependency of ${titleOf(link.target_goal_id)}`}
                onClick={() => dependencyRecords.remove(link.id)}
              />
            )}
          </div>
        ))}
        {own.length > 0 && organizationId && (
          <div className="flex flex-wrap items-center gap-2">
            <Select
              aria-label="Goal that comes first"
              className="w-56"
              placeholder="This goal"
              value={source}
              onValueChange={setSource}
              options={options(own)}
            />
            blocks
            <Select
              aria-label="Goal that waits"
              className="w-56"
              placeholder="that goal"
              value={target}
              onValueChange={setTarget}
              options={options(all)}
            />
            <Button
              variant="outline"
              disabled={!source || !target}
              onClick={async () => {
                // The button is disabled in this case already; the check also tells TypeScript
                // that both ids are strings.
                if (!source || !target) return
                // The current rows are handed over along with the new link.
                await addDependency(rows, {
                  organization_id: organizationId,
                  source_goal_id: source,
                  target_goal_id: target,
                })
                // Both choices are cleared after the link has been added. If adding it throws,
                // these lines are not reached and the choices stay for another try.
                setSource(null)
                setTarget(null)
              }}
            >
              Add
            </Button>
          </div>
        )}
      </Card>
    </Section>
  )
}
