import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { addDays, daysBetween } from '#lib/day.ts'
import type { AudienceFigures } from '#lib/marketing/audienceTally.ts'
import {
  noSends,
  type SendCounts,
  sendRates,
  settledUntil,
  sumCounts,
} from '#lib/marketing/rates.ts'
import { readObject } from '#lib/read.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import type { CampaignResult } from '../campaigns/campaignRules.ts'

const day = 86_400_000
/** The zone of whoever looks: hours are theirs, days and months are the workspace's. */
export const ownZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

type By = 'campaign' | 'day' | 'hour'

/**
 * What was sent and what became of it: of so many days, or of as many before them, or ever. "settled" leaves out the
 * mails that people may not have found time for yet.
 */
export const countsBy = (
  workspaceId: string | undefined,
  by: By,
  days?: number,
  part: 'all' | 'before' | 'settled' = 'all',
) =>
  tableQuery({
    key: ['heraldo-figures', workspaceId ?? null, by, days ?? null, part],
    tables: ['heraldo_counts', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () => {
      const ago = (count: number) => new Date(Date.now() - count * day).toISOString()
      return callDatabase('heraldo_figures', {
        p_workspace_id: workspaceId ?? '',
        p_by: by,
        p_from: days ? ago(part === 'before' ? days * 2 : days) : undefined,
        p_to:
          part === 'settled' ? settledUntil() : days && part === 'before' ? ago(days) : undefined,
        p_timezone: by === 'hour' ? ownZone() : undefined,
      })
    },
  })

/** Opens and clicks day by day, also for the days on which nothing happened. */
export function everyDay(rows: readonly { day: string; opens: number; clicks: number }[]) {
  return rows.flatMap(({ day, opens, clicks }, place) => {
    const next = rows[place + 1]?.day ?? addDays(day, 1)
    const silent = Array.from({ length: daysBetween(day, next) - 1 }, (_, i) => ({
      day: addDays(day, i + 1),
      opens: 0,
      clicks: 0,
    }))
    return [{ day, opens, clicks }, ...silent]
  })
}

/** All that was sent in so many days together, and in as many before. Rates are compared by what is settled. */
export function useTotals(days: number) {
  const { workspaceId } = useMarketing()
  const now = useQuery(countsBy(workspaceId, 'campaign', days))
  const settled = useQuery(countsBy(workspaceId, 'campaign', days, 'settled'))
  const before = useQuery(countsBy(workspaceId, 'campaign', days, 'before'))
  return {
    query: now,
    counts: sumCounts(now.data ?? []),
    settled: sumCounts(settled.data ?? []),
    before: sumCounts(before.data ?? []),
  }
}

/** All campaigns, of every channel and of automations. */
export const campaignsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-campaigns', workspaceId ?? null, 'all'],
    tables: ['heraldo_campaigns'],
    enabled: Boolean(workspaceId),
    read: () =>
      readAll((from, to) =>
        supabase
          .from('heraldo_campaigns')
          .select(
            'id, name, subject, preheader, type, channel, template_id, status, sent_at, is_automatic',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('id')
          .range(from, to),
      ),
  })

/** Every campaign that went out, the newest first, with what became of its mails; those of automations come last. */
export const useCampaignResults = (days?: number) => useResults(days, 'all')

/** The same for comparing them: this morning's newsletter isn't the worst because nobody has read it yet. */
export const useSettledResults = (days?: number) => useResults(days, 'settled')

function useResults(days: number | undefined, part: 'all' | 'settled') {
  const { workspaceId } = useMarketing()
  const list = useQuery(campaignsOf(workspaceId))
  const figures = useQuery(countsBy(workspaceId, 'campaign', days, part))
  const countsOf = new Map<string | null, SendCounts>(
    figures.data?.map((counts) => [counts.campaign_id, counts]),
  )
  const results =
    list.data && figures.data
      ? list.data
          .map(({ is_automatic, ...campaign }): CampaignResult => {
            const counts = countsOf.get(campaign.id) ?? noSends
            const type = is_automatic ? 'automated' : campaign.type
            return { ...campaign, type, ...counts, ...sendRates(counts) }
          })
          .filter(({ sent }) => sent > 0)
          .sort((a, b) => sentAt(b).localeCompare(sentAt(a)))
      : undefined
  return {
    data: results,
    error: list.error ?? figures.error,
    refetch: () => Promise.all([list.refetch(), figures.refetch()]),
  }
}

/** One that is still being sent is the newest. */
const sentAt = ({ sent_at, type }: CampaignResult) => sent_at ?? (type === 'automated' ? '' : '9')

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

/** What is known of a whole list, and since when. */
export type CountedAudience = AudienceFigures & { counted_at: string }

const audienceOf = (workspaceId: string | undefined) =>
  tableQuery<CountedAudience | null>({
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
      return row && ({ ...readObject(row.figures), counted_at: row.counted_at } as CountedAudience)
    },
  })

/**
 * What is known of the whole list. It is counted each day, and again when somebody looks at it after an hour; null
 * until that has happened once.
 */
export function useAudienceFigures() {
  const { workspaceId } = useMarketing()
  useLiveRows(['heraldo_audience_figures'], 'workspace_id', workspaceId)
  useEffect(() => {
    if (workspaceId)
      callDatabase('heraldo_freshen', { p_workspace_id: workspaceId }).catch(() => {})
  }, [workspaceId])
  const query = useQuery(audienceOf(workspaceId))
  return { query, isJudged: (query.data?.grades.readers ?? 0) > 0 }
}
