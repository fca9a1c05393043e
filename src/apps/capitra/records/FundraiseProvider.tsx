/*
 * Gathers the rounds, investors and activities of the workspace and of the samples, decides which
 * of the two is in front, and hands it to the screens as one context value. Both sets are read on
 * every render, since hooks can't depend on a condition. Logged money goes into the sums of the
 * rounds first, then the round in front is chosen, and everything after that, from the state and
 * the actions to the rights, follows from whether this round is the sample.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { sendKept } from '#core/live/openLists.ts'
import { sampleScope, useSampleRows } from '#core/live/sampleRows.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useHeldBack } from '#core/workspaces/useHeldBack.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { localToday } from '#lib/day.ts'
import { readText } from '#lib/read.ts'
import { dayIn } from '#lib/zone.ts'
import { fundraiseActions } from './actions.ts'
import { entries } from './entries.ts'
import { FundraiseContext } from './fundraise.ts'
import { activityRows, investorRows, roundRows } from './rows.ts'
import { sampleActivities, sampleInvestors, sampleRound, sampleRounds } from './sampleRound.ts'
import { useLoggedMoney, useStateOf, withSums } from './useStateOf.ts'

/** The rounds of a workspace, in step with what colleagues do, and the samples while there is none. */
export function FundraiseProvider({ children }: { children: ReactNode }) {
  const userId = useAuth().user?.id ?? ''
  const { currentWorkspace: workspace } = useWorkspace()
  // Without a user there is no workspace either, so the scope is empty and the samples come to the
  // front.
  const workspaceId = userId ? workspace?.id : undefined
  const scope = workspaceId ?? ''
  const own = {
    rounds: useKeptList(roundRows, scope),
    investors: useKeptList(investorRows, scope),
    activities: useKeptList(activityRows, scope),
  }
  const all = entries.useAll(workspaceId)
  const samples = {
    rounds: useSampleRows(roundRows, sampleRounds),
    investors: useSampleRows(investorRows, sampleInvestors),
    activities: useSampleRows(activityRows, sampleActivities),
  }
  // Depends on the user alone: switching to another workspace doesn't run it again.
  useEffect(() => {
    if (!userId) return
    for (const kind of [roundRows, investorRows, activityRows]) sendKept(kind as never, userId)
    entries.sendKept(userId)
  }, [userId])

  // Worked out for both sets whichever is in front, because `rounds` and `sample` each need their
  // sums before the choice between them is made.
  const ownLogged = useLoggedMoney(own.activities.rows)
  const sampleLogged = useLoggedMoney(samples.activities.rows)

  const rounds = useMemo(() => {
    const shown = own.rounds.rows.filter(({ deleted_at }) => !deleted_at)
    return shown.map((row) =>
      withSums(
        row,
        own.investors.rows.filter((one) => one.round_id === row.id && !one.deleted_at),
        ownLogged,
      ),
    )
  }, [own.rounds.rows, own.investors.rows, ownLogged])
  const sample = useMemo(
    () => withSums(samples.rounds.rows[0] ?? sampleRound, samples.investors.rows, sampleLogged),
    [samples.rounds.rows, samples.investors.rows, sampleLogged],
  )

  const [chosen, setActiveRound] = useStoredValue(`capitra-round-${scope}`, (stored) =>
    readText(stored, ''),
  )
  const first = rounds.find(({ status }) => status === 'active') ?? rounds[0]
  // A stored id can belong to a round that has since been deleted. It is then not found in
  // `rounds`, and the first active round takes its place, then the first of all, then the sample.
  const activeRound =
    chosen === sampleRound.id ? sample : (rounds.find(({ id }) => id === chosen) ?? first ?? sample)
  // Compares the object and not `chosen`, which is empty when the samples are in front only
  // because there are no rounds.
  const isSample = activeRound === sample
  const rows = isSample ? samples : own
  const [selectedId, setSelectedInvestorId] = useState<string>()

  // Deleted rounds are always the workspace's own, while deleted investors come from the set in
  // front and from its round alone.
  const deleted = useMemo(
    () => ({
      rounds: own.rounds.rows.filter(({ deleted_at }) => deleted_at),
      investors: rows.investors.rows.filter(
        ({ deleted_at, round_id }) => deleted_at && round_id === activeRound.id,
      ),
    }),
    [own.rounds.rows, rows.investors.rows, activeRound.id],
  )

  const today = workspace?.timezone ? dayIn(workspace.timezone) : localToday()
  // Made anew only when the day changes, so that whatever depends on this object isn't worked out
  // again on each render.
  const now = useMemo(() => new Date(`${today}T00:00:00Z`), [today])
  const { closedDate } = activeRound
  // Days compare as text. With today at 2027-03-10, a close on 2027-02-28 gives 2027-02-28; a
  // close still to come, or none, gives today.
  const lastDay = closedDate && closedDate < today ? closedDate : today
  const lastMoment = useMemo(() => new Date(`${lastDay}T00:00:00Z`), [lastDay])
  const loggedOf = isSample ? sampleLogged : ownLogged
  const state = useStateOf(activeRound, rows.investors.rows, rows.activities.rows, loggedOf)
  const queries = [own.rounds.query, own.investors.query, own.activities.query]
  const areRead = queries.every(({ data }) => data !== undefined)
  // Asked only once all three lists are read and no round is left to show: an empty list alone
  // doesn't tell a new workspace from one whose rounds are kept from this person.
  const isHeldBack = useHeldBack(scope, areRead && rounds.length === 0)
  // With no rounds, the answer of `useHeldBack` has to be there as well. Until then `query.data`
  // stays undefined, or the samples would show briefly to somebody who should see none.
  const isRead = !workspaceId || (areRead && (rounds.length > 0 || isHeldBack !== undefined))
  const isClosed = rounds.length === 0 && isHeldBack === true

  return (
    <FundraiseContext
      value={{
        ...state,
        ...fundraiseActions({
          workspaceId: isSample ? sampleScope : scope,
          own: { workspaceId: scope, rounds: own.rounds },
          roundId: activeRound.id,
          today,
          loggedOf,
          ...rows,
        }),
        isSample,
        workspaceId,
        scopeId: isSample ? sampleScope : scope,
        userId,
        isClosed,
        canEdit: !isClosed && (isSample || reaches(workspace?.role, 'editor')),
        canManage: !isSample && reaches(workspace?.role, 'admin'),
        query: {
          data: isRead || undefined,
          error: queries.find(({ data, error }) => data === undefined && error)?.error ?? null,
          // Asks for all three lists again, also for those that were read.
          refetch: () => Promise.all(queries.map(({ refetch }) => refetch())),
        },
        rounds,
        deleted,
        activeRound,
        setActiveRound,
        today,
        now,
        lastDay,
        lastMoment,
        selectedInvestor: state.investorOf(selectedId),
        setSelectedInvestorId,
        sync: workspaceId
          ? [
              { field: 'round', list: own.rounds },
              { field: 'investor', list: own.investors },
              { field: 'activity', list: own.activities },
              { field: 'entry', list: all as never },
            ]
          : undefined,
      }}
    >
      {children}
    </FundraiseContext>
  )
}
