/*
 * Gathers what the goal views share: the organisation, its goals, its cycles, the selected cycle
 * and the rights of the reader. The selected cycle comes from a choice kept on the device, and it
 * decides which goals are passed on, while allGoals stays unfiltered. The rights are built from
 * the admin flag, the teams that the reader leads and the owner of a goal.
 */
import { useMemo } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { readObject } from '#lib/read.ts'
import { cycleRecords, type Goal, useGoals } from '../records/goals.ts'
import { useOrganization } from '../records/organization.ts'

/** The cycle that somebody chose, by organisation; empty for all of them. */
const chosen = deviceRecord({ key: 'suitery-goal-cycle', read: readObject })

/** The goals of the chosen cycle, and what the reader may do with each. */
export function useGoalPlace() {
  const state = useOrganization()
  const { organization, isOrgAdmin, ledTeams, userId } = state
  const { goals, query } = useGoals(state)
  const cycles = cycleRecords.useList(organization?.id).rows
  const stored = useDeviceRecord(chosen)[organization?.id ?? '']
  // An empty entry means that all cycles were chosen, which differs from no entry at all. Without
  // one, or when the stored id is no longer in the list, the active cycle is taken, then the
  // first. With no cycles the result is undefined, and the goals stay unfiltered.
  const selectedCycle =
    stored === ''
      ? undefined
      : (cycles.find(({ id }) => id === stored) ??
        cycles.find(({ status }) => status === 'active') ??
        cycles[0])
  return useMemo(() => {
    // A goal without a team can be managed by admins only, since there is no team whose lead could
    // do it.
    const manages = ({ team_id }: Pick<Goal, 'team_id'>) =>
      isOrgAdmin || (team_id !== null && ledTeams.includes(team_id))
    return {
      state,
      query,
      allGoals: goals,
      goals: selectedCycle ? goals.filter(({ cycle_id }) => cycle_id === selectedCycle.id) : goals,
      cycles,
      selectedCycle,
      // Copies the record first, so the choices for other organisations are kept.
      selectCycle: (id: string) =>
        organization && chosen.set({ ...chosen.get(), [organization.id]: id }),
      canCreate: isOrgAdmin || ledTeams.length > 0,
      canManage: manages,
      // An owner may update a goal without being allowed to manage it.
      canUpdate: (goal: Goal) => manages(goal) || goal.owner_id === userId,
    }
  }, [state, query, goals, cycles, selectedCycle, organization, isOrgAdmin, ledTeams, userId])
}

export type GoalPlace = ReturnType<typeof useGoalPlace>
