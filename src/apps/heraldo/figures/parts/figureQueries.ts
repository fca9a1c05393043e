import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { noSends, type SendCounts, sendRates, sumCounts } from '#lib/marketing/rates.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { zoneOf } from '../../settings/settings.ts'
import type { CampaignResult } from '../campaigns/campaignRules.ts'
import type { Cohort, Stage, TagCounts } from '../readers/readerRules.ts'

const day = 86_400_000
/** The zone of whoever looks: hours are theirs, days and months are the workspace's. */
export const ownZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** The zone of the workspace, whose days and months are the same for everyone. */
export function useWorkspaceZone(): string {
  const { workspaceId } = useMarketing()
  return useQuery(zoneOf(workspaceId)).data ?? 'UTC'
}

type By = 'campaign' | 'day' | 'hour'

/** What was sent and what became of it: of so many days, or of as many before them, or ever. */
export const countsBy = (
  workspaceId: string | undefined,
  by: By,
  days?: number,
  isBefore = false,
) =>
  tableQuery({
    key: ['heraldo-figures', workspaceId ?? null, by, days ?? null, isBefore],
    tables: ['heraldo_counts', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () => {
      const ago = (count: number) => new Date(Date.now() - count * day).toISOString()
      return callDatabase('heraldo_figures', {
        p_workspace_id: workspaceId ?? '',
        p_by: by,
        p_from: days ? ago(isBefore ? days * 2 : days) : undefined,
        p_to: days && isBefore ? ago(days) : undefined,
        p_timezone: by === 'hour' ? ownZone() : undefined,
      })
    },
  })

/** All that was sent in so many days together, and in as many before. */
export function useTotals(days: number) {
  const { workspaceId } = useMarketing()
  const now = useQuery(countsBy(workspaceId, 'campaign', days))
  const before = useQuery(countsBy(workspaceId, 'campaign', days, true))
  return { query: now, counts: sumCounts(now.data ?? []), before: sumCounts(before.data ?? []) }
}

/** All campaigns, those of automations too: they are read and bring money like any other. */
export const campaignsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-campaigns-written', workspaceId ?? null],
    tables: ['heraldo_campaigns'],
    enabled: Boolean(workspaceId),
    read: () =>
      readAll((from, to) =>
        supabase
          .from('heraldo_campaigns')
          .select(
            'id, name, subject, preheader, type, channel, template_id, status, sent_at, created_at, is_automatic',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** Every campaign that went out, the newest first, with what became of its mails. */
export function useCampaignResults(days?: number) {
  const { workspaceId } = useMarketing()
  const list = useQuery(campaignsOf(workspaceId))
  const figures = useQuery(countsBy(workspaceId, 'campaign', days))
  const countsOf = new Map<string | null, SendCounts>(
    figures.data?.map((counts) => [counts.campaign_id, counts]),
  )
  const results =
    list.data && figures.data
      ? list.data
          .map((campaign) => {
            const counts = countsOf.get(campaign.id) ?? noSends
            const type = campaign.is_automatic ? 'automated' : campaign.type
            // One that is on its way is the newest; those of automations always are.
            const begun = campaign.is_automatic ? campaign.created_at : (campaign.sent_at ?? '9')
            return { ...campaign, begun, type, ...counts, ...sendRates(counts) }
          })
          .filter(({ sent }) => sent > 0)
          .sort((a, b) => b.begun.localeCompare(a.begun))
      : undefined
  return {
    data: results satisfies CampaignResult[] | undefined,
    error: list.error ?? figures.error,
    refetch: () => Promise.all([list.refetch(), figures.refetch()]),
  }
}

export const devicesOf = (workspaceId: string | undefined, days?: number, campaignIds?: string[]) =>
  tableQuery({
    key: ['heraldo-device-client', workspaceId ?? null, days ?? null, campaignIds ?? null],
    tables: ['heraldo_device_counts', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_device_figures', {
        p_workspace_id: workspaceId ?? '',
        p_days: days,
        p_campaign_ids: campaignIds,
      }),
  })

export const linksOf = (campaignId: string) =>
  tableQuery({
    key: ['heraldo-link-clicks', campaignId],
    tables: ['heraldo_link_clicks', 'heraldo_send_jobs'],
    read: () => callDatabase('heraldo_links', { p_campaign_id: campaignId }),
  })

export interface AudienceFigures {
  counted_at: string
  stages: Stage[]
  months: { month: string; total: number; left: number }[]
  segments: {
    segment: string
    count: number
    recency: number
    frequency: number
    engagement: number
  }[]
  grades: {
    average: number | null
    median: number | null
    readers: number
    several_devices: number
    any_device: number
    silent: number
    grades: Partial<Record<string, number>> | null
    risks: Partial<Record<string, number>> | null
    recency: number[]
    frequency: number[]
  }
  cohorts: Cohort[]
  tags: TagCounts[]
}

const parts = ['stages', 'months', 'segments', 'grades', 'cohorts', 'tags']

const audienceOf = (workspaceId: string | undefined) =>
  tableQuery<AudienceFigures | null>({
    key: ['heraldo-audience', workspaceId ?? null],
    tables: ['heraldo_audience_figures'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const row = dataOf(
        await supabase
          .from('heraldo_audience_figures')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .maybeSingle(),
      )
      const figures = readObject(row?.figures)
      // The first time, its parts come one after the other.
      if (!row || !parts.every((part) => part in figures)) return null
      return { ...figures, counted_at: row.counted_at } as unknown as AudienceFigures
    },
  })

/**
 * What is known of the whole list. It is counted each day, and again when somebody looks at it after an hour; null
 * until that has happened once.
 */
export function useAudienceFigures() {
  const { workspaceId } = useMarketing()
  useLiveRows('heraldo-audience-', ['heraldo_audience_figures'], 'workspace_id', workspaceId)
  useEffect(() => {
    if (workspaceId)
      callDatabase('heraldo_freshen', { p_workspace_id: workspaceId }).catch(() => {})
  }, [workspaceId])
  const query = useQuery(audienceOf(workspaceId))
  const grades = readObject(query.data?.grades)
  return { query, isJudged: readNumber(grades.readers, 0) > 0 }
}
