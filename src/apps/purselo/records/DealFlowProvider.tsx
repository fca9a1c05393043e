/*
 * Gathers a fund's records for the screens below it and hands them down in one context, with
 * lookups by id and the actions that change them. Six kept lists give the raw rows; `useRecords`
 * drops the deleted ones and reads the rest into models, while partners, events and reports come
 * from the smaller entries. The same lists go into the actions, so a change made there comes back
 * through the rows. It needs the session, the workspace and the router around it.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { useNavigate, useParams } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import type { KeptRow } from '#core/live/keptChange.ts'
import { sendKept } from '#core/live/openLists.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useToday } from '#core/ui/useToday.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { dealFlowActions } from './actions.ts'
import { DealFlowContext, type Opened } from './dealFlow.ts'
import { entries, eventEntries, partnerEntries, reportEntries } from './entries.ts'
import { firstStages } from './firstStages.ts'
import { toLimitedPartner } from './records.ts'
import {
  activityOf,
  activityRows,
  companyOf,
  companyRows,
  dealRows,
  dealsOn,
  holdingOf,
  holdingRows,
  personOf,
  personRows,
  stageOf,
  stageRows,
} from './rows.ts'

/**
 * The same six kinds that have a kept list below. A kind missing here would be left out when kept
 * changes are sent.
 */
const kinds = [stageRows, companyRows, personRows, dealRows, activityRows, holdingRows]

/** The rows that aren't deleted as their screens know them, and the ways to one of them. */
function useRecords<Row extends KeptRow, Model extends { id: string }>(
  rows: readonly Row[],
  read: (row: Row) => Model,
) {
  // `read` is a dependency, so it must be the same function from render to render; a fresh one
  // each time would read all rows again.
  return useMemo(() => {
    // Not each kind of row has this column, hence the test for the key first.
    const shown = rows.filter((row) => !('deleted_at' in row && row.deleted_at))
    const all = shown.map(read)
    // Built at the first lookup and kept until the rows change, so a list in which nobody looks
    // anything up costs no map.
    let byId: Map<string, number> | undefined
    const placeOf = (id: string | undefined) => {
      byId ??= new Map(shown.map((row, i) => [row.id, i]))
      return id === undefined ? undefined : byId.get(id)
    }
    // One place serves both lists, because `all` is mapped from `shown` and keeps its order.
    // Filtering or sorting one of them alone would return the wrong record.
    const at = <Item,>(list: readonly Item[], id: string | undefined) => {
      const place = placeOf(id)
      return place === undefined ? undefined : list[place]
    }
    return {
      all,
      // Gives the model that screens show, whereas `rowOf` gives the stored row with its column
      // names, as forms and changes need it.
      of: (id: string | undefined) => at(all, id),
      rowOf: (id: string) => at(shown, id),
    }
  }, [rows, read])
}

/** A fund's deals, in step with what colleagues do, and also there without a connection. */
export function DealFlowProvider({ children }: { children: ReactNode }) {
  const userId = useAuth().user?.id ?? ''
  const { currentWorkspace: workspace } = useWorkspace()
  // Without a signed-in user there is no workspace either, even if one is still known.
  const workspaceId = userId ? workspace?.id : undefined
  const scope = workspaceId ?? ''
  // These are hooks, so all six are called on every render, also while the scope is empty.
  const lists = {
    stages: useKeptList(stageRows, scope),
    companies: useKeptList(companyRows, scope),
    people: useKeptList(personRows, scope),
    deals: useKeptList(dealRows, scope),
    activities: useKeptList(activityRows, scope),
    holdings: useKeptList(holdingRows, scope),
  }
  const small = entries.useAll(workspaceId)
  // Runs when somebody signs in or the user changes, and sends what was kept on this device for
  // that user.
  useEffect(() => {
    if (!userId) return
    for (const kind of kinds) sendKept(kind as never, userId)
    entries.sendKept(userId)
  }, [userId])

  const canEdit = reaches(workspace?.role, 'editor')
  // Undefined data means that the stages are still being read. Without that test, a list that is
  // merely late would look empty and the first stages would be asked for.
  const hasNoStages = lists.stages.query.data !== undefined && lists.stages.rows.length === 0
  useEffect(() => {
    // Without a connection the first stages show all the same, and the first deal brings them.
    if (hasNoStages && canEdit) {
      callDatabase('purselo_begin', { p_workspace_id: scope }).catch(() => undefined)
    }
  }, [hasNoStages, canEdit, scope])

  const zone = workspace?.timezone ?? undefined
  const today = useToday(zone)
  // The reader depends on the day and the zone, so it is memoized by both: deals are read anew
  // when the day turns, but not on each render.
  const deals = useRecords(
    lists.deals.rows,
    useMemo(() => dealsOn(today, zone), [today, zone]),
  )
  const companies = useRecords(lists.companies.rows, companyOf)
  const people = useRecords(lists.people.rows, personOf)
  const activities = useRecords(lists.activities.rows, activityOf)
  const holdings = useRecords(lists.holdings.rows, holdingOf)
  // An empty list gives way to the built-in stages, so screens have columns before the database
  // has any.
  const stages = useMemo(() => {
    const own = lists.stages.rows.map(stageOf)
    return own.length > 0 ? own : firstStages
  }, [lists.stages.rows])
  const stageNamed = useMemo(() => {
    const byId = new Map(stages.map((stage) => [stage.id, stage]))
    return (id: string) => byId.get(id)
  }, [stages])
  const partnerRows = partnerEntries.useList(workspaceId).rows
  const partners = useMemo(
    () => partnerRows.map((row) => toLimitedPartner({ ...row })),
    [partnerRows],
  )

  const navigate = useNavigate()
  // Takes the first part of the path: 'portfolio/x' gives 'portfolio', and an empty path gives
  // 'home'.
  const activeView = (useParams()['*'] ?? '').split('/')[0] || 'home'
  const [opened, open] = useState<Opened>()
  const handleDealClick = useCallback((id: string) => open({ kind: 'deal', id }), [])

  const queries = Object.values(lists).map(({ query }) => query)
  // With no workspace there is nothing to wait for. Otherwise all six lists must have data, and an
  // empty list counts as read.
  const isRead = !workspaceId || queries.every(({ data }) => data !== undefined)
  // `stageOf` and `dealRowOf` let a move see the stage's usual probability and whether somebody
  // has judged the deal's own.
  const actions = dealFlowActions({
    workspaceId: scope,
    today,
    stageOf: stageNamed,
    dealRowOf: deals.rowOf,
    ...lists,
  })

  return (
    <DealFlowContext
      value={{
        ...actions,
        isLoading: !isRead,
        query: {
          data: isRead || undefined,
          error: queries.find(({ data, error }) => data === undefined && error)?.error ?? null,
          // Asks for all six lists again, not just the one that failed.
          refetch: () => Promise.all(queries.map(({ refetch }) => refetch())),
        },
        workspaceId,
        userId,
        canEdit,
        today,
        zone,
        activeView,
        setActiveView: (view) => navigate(`/purselo/${view}`),
        deals: deals.all,
        stages,
        companies: companies.all,
        people: people.all,
        activities: activities.all,
        events: eventEntries.useList(workspaceId).rows,
        holdings: holdings.all,
        partners,
        reports: reportEntries.useList(workspaceId).rows,
        dealOf: deals.of,
        companyOf: companies.of,
        personOf: people.of,
        stageOf: stageNamed,
        dealRowOf: deals.rowOf,
        companyRowOf: companies.rowOf,
        personRowOf: people.rowOf,
        activityRowOf: activities.rowOf,
        holdingRowOf: holdings.rowOf,
        opened,
        open,
        handleDealClick,
        sync: workspaceId
          ? [
              { field: 'stage', list: lists.stages },
              { field: 'company', list: lists.companies },
              { field: 'person', list: lists.people },
              { field: 'deal', list: lists.deals },
              { field: 'activity', list: lists.activities },
              { field: 'holding', list: lists.holdings },
              { field: 'entry', list: small as never },
            ]
          : undefined,
      }}
    >
      {children}
    </DealFlowContext>
  )
}
