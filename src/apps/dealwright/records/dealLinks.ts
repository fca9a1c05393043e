import { useQuery } from '@tanstack/react-query'
import { type NewRow, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { containing } from '#lib/searchPattern.ts'

/** What of other apps belongs to a deal, such as a thread of mails. */
export const dealLinks = defineRecords({
  table: 'dealwright_deal_links',
  key: 'dealwright-deal-links',
  scope: 'deal_id',
  order: [['created_at', 'desc']],
  atMost: 100,
})

/** Shows something of another app on a deal, to everybody who sees the deal. Shown again, it is brought up to date. */
export const linkToDeal = (link: NewRow<'dealwright_deal_links'>) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('dealwright_deal_links')
          .upsert(link, { onConflict: 'deal_id,app_key,entity_id' })
          .select('id')
          .single(),
      ),
    changes: ['dealwright_deal_links'],
    failure: false,
  })

/** The deals that somebody may choose from, those that changed last first. */
export const useDealChoices = (workspaceId: string | undefined, sought: string) =>
  useQuery({
    ...tableQuery({
      key: ['dealwright-deal-choices', workspaceId, sought],
      tables: ['dealwright_deals'],
      enabled: workspaceId !== undefined,
      read: async (signal) => {
        let deals = supabase
          .from('dealwright_deals')
          .select('id, title')
          .eq('workspace_id', workspaceId!)
          .is('deleted_at', null)
        if (sought.trim()) deals = deals.ilike('title', containing(sought.trim()))
        return dataOf(
          await deals.order('updated_at', { ascending: false }).limit(20).abortSignal(signal),
        )
      },
    }),
    placeholderData: (before) => before,
  }).data ?? []
