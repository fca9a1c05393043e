import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type EmailBlock, readBlocks } from '#lib/marketing/emailBlocks.ts'
import { mergeBlocks } from '#lib/marketing/mergeBlocks.ts'
import { settledUntil } from '#lib/marketing/rates.ts'
import { mergeTest, readTest, type SubjectTest } from '#lib/marketing/subjectTest.ts'
import { readObject } from '#lib/read.ts'
import { type CampaignHead, mergeHeads } from './campaignHead.ts'
import { saveOver } from './saveOver.ts'

export type Campaign = Row<'heraldo_campaigns'>
export type SendJob = Row<'heraldo_send_jobs'>
export type Approval = Row<'heraldo_approvals'>

export const campaigns = defineRecords({
  table: 'heraldo_campaigns',
  key: 'heraldo-campaigns',
  scope: 'workspace_id',
  // Other channels and automations have screens of their own.
  where: { channel: 'email', is_automatic: false },
  order: [['updated_at', 'desc']],
  atMost: 500,
  messages: { added: 'Campaign created', removed: 'Campaign deleted' },
})

/** Adds a draft that comes from somewhere, and says from where. */
export const addCampaign = (row: NewRow<'heraldo_campaigns'>, success: string) =>
  write({
    run: async () =>
      dataOf(await supabase.from('heraldo_campaigns').insert(row).select().single()) as Campaign,
    changes: ['heraldo_campaigns'],
    success,
  })

/**
 * Saves what somebody wrote, together with what colleagues wrote meanwhile. True where two changed the same block,
 * which is there twice then.
 */
export const saveCampaign = (
  id: string,
  head: { opened: CampaignHead; own: CampaignHead },
  written?: { opened: EmailBlock[]; blocks: EmailBlock[] },
  tried?: { opened: SubjectTest; test: SubjectTest },
) =>
  write({
    run: async () => {
      let isDoubled = false
      await saveOver('heraldo_campaigns', id, (now, merge) => {
        const { content, ab_config } = now
        const change: RowChange<'heraldo_campaigns'> = mergeHeads(head.opened, head.own, now, merge)
        if (tried) {
          change.ab_config = mergeTest(tried.opened, tried.test, readTest(ab_config)) as never
        }
        if (written) {
          const merged = mergeBlocks(written.opened, written.blocks, readBlocks(content))
          isDoubled = merged.isDoubled
          change.content = { ...readObject(content), blocks: merged.blocks } as never
        }
        return change
      })
      return isDoubled
    },
    changes: ['heraldo_campaigns'],
  })

/** Everything that moves when a campaign is sent, paused or reviewed. */
const sendingTables = [
  'heraldo_campaigns',
  'heraldo_send_jobs',
  'heraldo_scheduled_sends',
  'heraldo_approvals',
] as const

/** How many a campaign would reach now, and what is still missing. */
export const checkOf = ({ id, updated_at }: Campaign, enabled = true) =>
  tableQuery({
    // What held before it was sent or cancelled is not shown again.
    key: ['heraldo-check', id, updated_at],
    tables: [
      'heraldo_campaigns',
      'heraldo_approvals',
      'heraldo_settings',
      'heraldo_sender_identities',
      'heraldo_segments',
      'heraldo_send_jobs',
    ],
    enabled,
    read: async () => (await callDatabase('heraldo_check_campaign', { p_campaign_id: id }))[0],
    staleTime: 0,
  })

export const startCampaign = (id: string, at?: Date) =>
  write({
    run: () =>
      callDatabase('heraldo_start_campaign', { p_campaign_id: id, p_at: at?.toISOString() }),
    changes: sendingTables,
    success: at ? 'Campaign scheduled!' : 'Campaign send started!',
  })

export type CampaignAction = 'pause' | 'resume' | 'cancel' | 'archive' | 'restore'

export const changeCampaign = (id: string, action: CampaignAction) =>
  write({
    run: () => callDatabase('heraldo_change_campaign', { p_campaign_id: id, p_action: action }),
    changes: [...sendingTables, 'heraldo_campaign_events'],
    success: (label) => label,
  })

/** A campaign's newest job, or null. */
export function useSendJob(campaignId: string) {
  return useQuery(
    tableQuery<SendJob | null>({
      key: ['heraldo-send-job', campaignId],
      tables: ['heraldo_send_jobs'],
      read: async () =>
        dataOf(
          await supabase
            .from('heraldo_send_jobs')
            .select()
            .eq('campaign_id', campaignId)
            .order('created_at', { ascending: false })
            .limit(1)
            .maybeSingle(),
        ) ?? null,
    }),
  )
}

export interface MailState {
  missing: string | null
  countsOpens: boolean
  knowsBounces: boolean
}

/** What this server can do for newsletters, and what is missing. */
export const useMailState = () =>
  useQuery({
    queryKey: ['heraldo-mail-state'],
    queryFn: () => callFunction('heraldo-mail', {}),
    staleTime: 60_000,
  })

export interface CampaignFigures {
  campaign_id: string
  sent: number
  delivered: number
  opened: number
  clicked: number
  bounced: number
  hard_bounced: number
  unsubscribed: number
  complained: number
}

/** What campaigns brought: all of a workspace, or of the last days. Those that are compared need settled ones. */
export const figuresOf = (workspaceId: string | undefined, days?: number, isSettled = false) =>
  tableQuery<CampaignFigures[]>({
    key: ['heraldo-figures', workspaceId ?? null, days ?? null, isSettled],
    tables: ['heraldo_counts', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_figures', {
        p_workspace_id: workspaceId ?? '',
        p_from: days ? new Date(Date.now() - days * 86_400_000).toISOString() : undefined,
        p_to: isSettled ? settledUntil() : undefined,
      }),
  })
