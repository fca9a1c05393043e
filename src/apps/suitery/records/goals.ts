/*
 * Reads and writes an organisation's goals, with their cycles, templates, check-ins and
 * dependencies. Goals are stored as flat rows, and useGoals builds the tree of objectives and key
 * results from them. Writes name the tables they touch; check-ins name the goals too, since the
 * database works a goal's progress out from them.
 */
import { useMemo } from 'react'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { readFilled, readObject } from '#lib/read.ts'
import type { OrganizationState, OrgTeam } from './organization.ts'

/**
 * The row as stored, plus two fields that useGoals fills in on the client; neither is a column to
 * write back.
 */
export interface Goal extends Row<'organization_goals'> {
  key_results: Goal[]
  team: Pick<OrgTeam, 'name' | 'icon'> | undefined
}
export type GoalCycle = Row<'organization_goal_cycles'>
export type GoalTemplate = Row<'organization_goal_templates'>
export type GoalCheckin = Row<'organization_goal_checkins'>

const goalRecords = defineRecords({
  table: 'organization_goals',
  key: 'organization-goals',
  scope: 'organization_id',
  order: [['created_at', 'asc']],
})

/**
 * Goals point at a cycle and lose that reference when it is deleted, so a change here concerns
 * them as well.
 */
export const cycleRecords = defineRecords({
  table: 'organization_goal_cycles',
  key: 'organization-goal-cycles',
  scope: 'organization_id',
  order: [['start_date', 'desc']],
  messages: { added: 'Cycle created', updated: 'Cycle updated', removed: 'Cycle deleted' },
  alsoChanges: ['organization_goals'],
})

/**
 * Descending order puts true before false, so system templates come first, and within each group
 * the newest leads.
 */
export const templateRecords = defineRecords({
  table: 'organization_goal_templates',
  key: 'organization-goal-templates',
  scope: 'organization_id',
  order: [
    ['is_system', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: { added: 'Template created', removed: 'Template deleted' },
})

/** The objectives of an organisation, each with its key results, kept in step with what others change. */
export function useGoals({ organization, teams }: OrganizationState) {
  const { query } = goalRecords.useList(organization?.id)
  return useMemo(() => {
    // Each goal starts with an empty array of its own, which the loop below fills in place. A team
    // that isn't among those loaded leaves team undefined.
    const all = (query.data ?? []).map(
      (row): Goal => ({
        ...row,
        key_results: [],
        team: teams.find(({ id }) => id === row.team_id),
      }),
    )
    // The map has to be complete before any child is attached, because a key result may come
    // before its objective in the list.
    const byId = new Map(all.map((goal) => [goal.id, goal]))
    // The map holds the same objects as the list, so pushing here also fills the objectives
    // returned below. A goal whose parent isn't in the map is attached to nothing.
    for (const goal of all) byId.get(goal.parent_goal_id ?? '')?.key_results.push(goal)
    // Key results are reached through their objective alone: one whose objective is absent does
    // not show up in this list.
    return { query, goals: all.filter(({ goal_type }) => goal_type === 'objective') }
  }, [query, teams])
}

export const createGoal = (row: NewRow<'organization_goals'>) => goalRecords.add(row)
export const saveGoal = goalRecords.save
export const deleteGoal = (id: string) =>
  write({
    run: () => removeRow('organization_goals', id),
    changes: ['organization_goals'],
    success: 'Goal deleted',
  })

export async function createObjectiveFromTemplate(
  template: GoalTemplate,
  cycleId: string | null,
): Promise<void> {
  // The template's data is free-form, so each field is read with a fallback: the title falls back
  // to the template's name, the description to null.
  const data = readObject(template.template_data)
  await createGoal({
    organization_id: template.organization_id,
    cycle_id: cycleId,
    title: readFilled(data.objective_title) ?? template.name,
    description: readFilled(data.objective_description) ?? null,
    goal_type: 'objective',
    status: 'not_started',
    progress: 0,
  })
  // Reached only once createGoal has resolved; a rejection skips the message and goes on to the
  // caller.
  toast.success(`Created objective from "${template.name}" template`)
}

export const checkinsOf = (goalId: string | undefined) =>
  tableQuery<GoalCheckin[]>({
    key: ['goal-checkins', goalId ?? null],
    tables: ['organization_goal_checkins'],
    enabled: Boolean(goalId),
    // Reads the newest 200 at most. The id settles the order of check-ins with the same time.
    read: async () =>
      dataOf(
        await supabase
          .from('organization_goal_checkins')
          .select()
          .eq('goal_id', goalId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200),
      ) ?? [],
  })

/** By person: how often they have told how a goal goes. */
export const checkinCountsOf = (organizationId: string | undefined) =>
  tableQuery({
    key: ['goal-checkin-counts', organizationId ?? null],
    tables: ['organization_goal_checkins'],
    enabled: Boolean(organizationId),
    // Somebody who has never checked in may have no entry, so a lookup has to allow for undefined.
    read: async () => {
      const p_organization_id = organizationId ?? ''
      const counts = await callDatabase('goal_checkin_counts', { p_organization_id })
      return new Map(counts.map(({ user_id, count }) => [user_id, count]))
    },
  })

/** The database gives it its author and time, and the goal its new progress. */
export const createCheckin = (
  goal: Pick<Goal, 'id' | 'organization_id'>,
  values: Pick<
    GoalCheckin,
    'progress_snapshot' | 'current_value' | 'confidence' | 'note' | 'blockers' | 'next_steps'
  >,
) =>
  write({
    // The organisation is taken from the goal, so the two ids in the row belong together.
    run: async () => {
      const row = { goal_id: goal.id, organization_id: goal.organization_id, ...values }
      dataOf(await supabase.from('organization_goal_checkins').insert(row).select('id').single())
    },
    changes: ['organization_goal_checkins', 'organization_goals'],
    success: 'Checked in',
  })

/**
 * Names the goals as well, since taking back the latest check-in returns the goal to the figures
 * of the one before.
 */
export const deleteCheckin = (id: string) =>
  write({
    run: () => removeRow('organization_goal_checkins', id),
    changes: ['organization_goal_checkins', 'organization_goals'],
  })

export const dependencyRecords = defineRecords({
  table: 'organization_goal_dependencies',
  key: 'organization-goal-dependencies',
  scope: 'organization_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Dependency added', removed: 'Dependency removed' },
})

type Dependency = Row<'organization_goal_dependencies'>

/**
 * Refuses a link from a goal to itself or one that is already known, with a message and no
 * rejection, so a caller can't tell a refusal from success by the promise.
 */
export async function addDependency(
  known: readonly Dependency[],
  link: Pick<Dependency, 'organization_id' | 'source_goal_id' | 'target_goal_id'>,
): Promise<void> {
  const { source_goal_id: source, target_goal_id: target } = link
  if (source === target) return void toast.error('A goal cannot depend on itself')
  // Direction counts: with A to B known, A to B is refused while B to A passes. The check sees no
  // more than the list it is handed.
  if (known.some((each) => each.source_goal_id === source && each.target_goal_id === target))
    return void toast.error('This dependency already exists')
  await dependencyRecords.add(link)
}
