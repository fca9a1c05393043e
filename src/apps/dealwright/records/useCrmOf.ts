/*
 * Turns the raw rows of deals, contacts and activities into what the screens show, and adds the
 * actions that change them. Rows that are deleted are filtered out first, then read into models,
 * then narrowed to the chosen pipeline. The steps are memoised on the row lists, so these must be
 * new lists when something changes and the same ones when nothing does. It works alike for a
 * workspace and for the samples, which have no workspace id.
 */
import { useMemo } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { amountsIn, type Rates, type Stage } from '#lib/deals/deal.ts'
import type { CrmSettings } from '#lib/deals/dealSettings.ts'
import { readText } from '#lib/read.ts'
import type { ChangingRows, Crm, Pipeline } from './crm.ts'
import { dealActions } from './dealActions.ts'
import {
  type ActivityRow,
  type ContactRow,
  type DealRow,
  toActivity,
  toContact,
  toDeal,
} from './rows.ts'

interface CrmSource {
  /**
   * Undefined for the samples, which also get a stored pipeline choice of their own.
   */
  workspaceId: string | undefined
  userId: string
  canEdit: boolean
  canManage: boolean
  query: QueryState<unknown>
  activityQuery: QueryState<unknown>
  pipelines: readonly Pipeline[]
  allStages: readonly Stage[]
  deals: ChangingRows<DealRow>
  contacts: ChangingRows<ContactRow>
  activities: ChangingRows<ActivityRow>
  settings: CrmSettings
  zone: string
  rates: Rates | undefined
}

const isThere = ({ deleted_at }: { deleted_at: string | null }) => !deleted_at

/** What the screens see of the rows, wherever these come from. */
export function useCrmOf(source: CrmSource): Crm {
  const { workspaceId, userId, pipelines, allStages, settings, rates } = source
  const { deals: dealRows, contacts: contactRows, activities: activityRows } = source
  const [chosen, choosePipeline] = useStoredValue(
    `dealwright-pipeline-${workspaceId ?? 'samples'}`,
    (stored) => readText(stored, ''),
  )
  // A stored choice whose pipeline is gone falls back to the first one. Without pipelines this is
  // undefined, and then no deal or stage matches.
  const pipeline = pipelines.find(({ id }) => id === chosen) ?? pipelines[0]
  const pipelineId = pipeline?.id

  const deals = useMemo(() => dealRows.rows.filter(isThere).map(toDeal), [dealRows.rows])
  // A merged deal is marked as deleted too, but lives on in another, so it isn't offered here. The
  // spread makes a copy, as the model from `toDeal` is shared and must not get a `deletedAt`.
  const deletedDeals = useMemo(
    () =>
      dealRows.rows.flatMap((row) =>
        row.deleted_at && !row.merged_into ? { ...toDeal(row), deletedAt: row.deleted_at } : [],
      ),
    [dealRows.rows],
  )
  const contacts = useMemo(
    () => contactRows.rows.filter(isThere).map(toContact),
    [contactRows.rows],
  )
  const pipelineDeals = useMemo(
    () => deals.filter((deal) => deal.pipelineId === pipelineId),
    [deals, pipelineId],
  )
  const stages = useMemo(
    () => allStages.filter((stage) => stage.pipelineId === pipelineId),
    [allStages, pipelineId],
  )
  // As one text, so that the activities stay the same list while nothing is deleted: much is worked out from it.
  const hiddenDeals = useMemo(
    () =>
      dealRows.rows
        .filter((row) => !isThere(row))
        .map(({ id }) => id)
        .join(),
    [dealRows.rows],
  )
  // Runs again only when the activity rows or the text of hidden ids change, not with every edit
  // of a deal.
  const activities = useMemo(() => {
    // A deleted deal takes its activities along for as long as it is hidden.
    const hidden = new Set(hiddenDeals ? hiddenDeals.split(',') : [])
    // Splitting an empty text would give one empty id, which would match activities without a
    // deal, as their `deal_id` is read as ''. That is why the set stays empty when nothing is
    // hidden.
    return activityRows.rows
      .filter((row) => isThere(row) && !(hidden.size && hidden.has(row.deal_id ?? '')))
      .map(toActivity)
  }, [activityRows.rows, hiddenDeals])

  /** A link to a deal that was merged leads to the one that stayed. */
  const dealOf = (id: string | undefined) => {
    // Looks among all rows, as a merged deal is no longer in `deals`. An id that wasn't merged is
    // used as it is, and one of a deleted deal finds nothing.
    const into = dealRows.rows.find((row) => row.id === id)?.merged_into ?? id
    return deals.find((deal) => deal.id === into)
  }

  const { currency } = settings
  // A deal whose amount is undefined has no rate into the currency of the settings. Its currency
  // is listed once, in order: deals in USD, CHF and USD give CHF, USD.
  const { amountOf, missingRates } = useMemo(() => {
    const amountOf = amountsIn(currency, rates)
    const without = deals.filter((deal) => amountOf(deal) === undefined)
    return { amountOf, missingRates: [...new Set(without.map((deal) => deal.currency))].sort() }
  }, [deals, currency, rates])

  // The actions get the raw rows, deleted ones included, and the stages of all pipelines, while
  // the contacts that are there come along separately.
  const actions = dealActions({
    workspaceId: workspaceId ?? '',
    userId,
    currency,
    deals: dealRows,
    contacts: contactRows,
    activities: activityRows,
    stages: allStages,
    visibleContacts: contacts,
  })
  return {
    ...actions,
    isSample: workspaceId === undefined,
    workspaceId,
    userId,
    canEdit: source.canEdit,
    canManage: source.canManage,
    query: source.query,
    activityQuery: source.activityQuery,
    pipelines,
    pipeline,
    choosePipeline,
    stages,
    allStages,
    pipelineDeals,
    deals,
    deletedDeals,
    dealOf,
    contacts,
    activities,
    settings,
    amountOf,
    missingRates,
    zone: source.zone,
  }
}
