import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useEffect, useMemo } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { sendKept } from '#core/live/openLists.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import type { QueryState } from '#core/ui/QueryView.tsx'
import type { Workspace } from '#core/workspaces/workspaces.ts'
import { reaches } from '#core/workspaces/workspaces.ts'
import { usualSettings } from '#lib/deals/dealSettings.ts'
import { CrmContext } from './crm.ts'
import { beginPipelines, pipelines, stages } from './pipelines.ts'
import {
  activityRows,
  commentRows,
  contactRows,
  customValueRows,
  dealRows,
  toStage,
} from './rows.ts'
import { ratesOf, settingsOf } from './settings.ts'
import { useCrmOf } from './useCrmOf.ts'

interface LiveCrmProps {
  workspace: Workspace
  userId: string
  children: ReactNode
}

/** Several queries as one: there once all are, and failed with the first of them. */
function together(...queries: QueryState<unknown>[]): QueryState<unknown> {
  return {
    data: queries.every(({ data }) => data !== undefined) || undefined,
    error: queries.find(({ data, error }) => data === undefined && error)?.error ?? null,
    refetch: () => Promise.all(queries.map(({ refetch }) => refetch())),
  }
}

/** The customers and deals of a workspace, in step with what colleagues do. */
export function LiveCrm({ workspace, userId, children }: LiveCrmProps) {
  const workspaceId = workspace.id
  const canEdit = reaches(workspace.role, 'editor')
  const deals = useKeptList(dealRows, workspaceId)
  const contacts = useKeptList(contactRows, workspaceId)
  const activities = useKeptList(activityRows, workspaceId)
  const comments = useKeptList(commentRows, workspaceId)
  const customValues = useKeptList(customValueRows, workspaceId)
  const pipelineList = pipelines.useList(workspaceId)
  const stageList = stages.useList(workspaceId)
  const settings = useQuery(settingsOf(workspaceId))
  const rates = useQuery(ratesOf(workspaceId))
  useLiveRows(['dealwright_settings', 'dealwright_exchange_rates'], 'workspace_id', workspaceId)
  useEffect(() => {
    for (const kind of [dealRows, contactRows, activityRows, commentRows, customValueRows]) {
      sendKept(kind as never, userId)
    }
  }, [userId])

  const pipelineCount = pipelineList.query.data?.length
  const isNew = canEdit && pipelineCount === 0
  // The company may have got its currency after the pipeline was made.
  const isUnused = canEdit && Boolean(pipelineCount) && deals.query.data?.length === 0
  useEffect(() => {
    if (isNew || isUnused) beginPipelines(workspaceId, { isSilent: isUnused })
  }, [isNew, isUnused, workspaceId])

  const allStages = useMemo(() => stageList.rows.map(toStage), [stageList.rows])
  const crm = useCrmOf({
    workspaceId,
    userId,
    canEdit,
    canManage: reaches(workspace.role, 'admin'),
    query: together(deals.query, contacts.query, pipelineList.query, stageList.query, settings),
    activityQuery: activities.query,
    pipelines: pipelineList.rows,
    allStages,
    deals,
    contacts,
    activities,
    settings: settings.data ?? usualSettings,
    rates: rates.data,
    // A copy on this device may be older than the setting.
    zone: workspace.timezone ?? 'UTC',
  })
  const missing = crm.missingRates.join()
  const { refetch } = rates
  useEffect(() => {
    if (!missing) return
    // The first deal in a currency may not be stored yet, or the rates of the day still be on their way.
    const timer = setInterval(() => void refetch(), 10_000)
    return () => clearInterval(timer)
  }, [missing, refetch])

  return (
    <CrmContext
      value={{
        ...crm,
        sync: [
          { field: 'deal', list: deals },
          { field: 'contact', list: contacts },
          { field: 'activity', list: activities },
          { field: 'comment', list: comments },
          { field: 'custom field', list: customValues },
        ],
      }}
    >
      {children}
    </CrmContext>
  )
}
