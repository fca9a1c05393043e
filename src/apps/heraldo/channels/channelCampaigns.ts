/*
 * Reads, saves and deletes the campaigns that go out by SMS or push, which share one table and are
 * told apart by their channel. Reads are cached per workspace and channel, and each write names
 * that table as changed.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { JsonObject } from '#lib/read.ts'

export type Channel = 'sms' | 'push'
export type ChannelCampaign = Row<'heraldo_campaigns'>

/** The campaigns of another channel than email. */
export const useChannelCampaigns = (workspaceId: string | undefined, channel: Channel) =>
  useQuery(
    tableQuery<ChannelCampaign[]>({
      key: ['heraldo-channel-campaigns', workspaceId ?? null, channel],
      tables: ['heraldo_campaigns'],
      enabled: Boolean(workspaceId),
      // Newest first and at most 500. The query is disabled without a workspace, so the empty id
      // merely satisfies the types.
      read: async () =>
        dataOf(
          await supabase
            .from('heraldo_campaigns')
            .select()
            .match({ workspace_id: workspaceId ?? '', channel })
            .order('created_at', { ascending: false })
            .limit(500),
        ) ?? [],
    }),
  )

export const saveChannelCampaign = (
  stored: ChannelCampaign | undefined,
  values: {
    workspace_id: string
    channel: Channel
    name: string
    content: JsonObject
    /** In the time of this device. */
    time: string
  },
) =>
  write({
    run: async () => {
      const rows = supabase.from('heraldo_campaigns')
      const { time, content, ...others } = values
      // A time without a zone is read as local time: 09:00 on a device at UTC+1 is stored as
      // 08:00Z. An empty time stores null, which clears an earlier plan.
      const schedule = time ? { scheduled_at: new Date(time).toISOString() } : null
      const said = { name: values.name, content: content as never, schedule }
      // An update leaves workspace, channel and type alone; those are set on insert only.
      const saved = stored
        ? rows.update(said).eq('id', stored.id)
        : rows.insert({ ...others, ...said, type: 'regular' })
      // The request is sent by this await. If the update matched no row, single() yields an error
      // instead of an empty result.
      dataOf(await saved.select('id').single())
    },
    changes: ['heraldo_campaigns'],
    success: stored ? 'Campaign saved' : 'Campaign created',
  })

export const deleteChannelCampaign = (id: string) =>
  write({
    run: () => removeRow('heraldo_campaigns', id),
    changes: ['heraldo_campaigns'],
    success: 'Campaign deleted',
  })
