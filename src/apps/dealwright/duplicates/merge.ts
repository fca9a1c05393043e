import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { companyIdFromName } from '#lib/deals/names.ts'

export type MergedKind = 'contacts' | 'companies' | 'deals'

const changes = [
  'dealwright_deals',
  'dealwright_contacts',
  'dealwright_activities',
  'dealwright_deal_comments',
  'dealwright_deal_attachments',
  'dealwright_deal_custom_values',
  'dealwright_email_sends',
  'dealwright_deal_shares',
] as const

interface Merge {
  workspaceId: string
  kind: MergedKind
  /** An id, or a company's name. */
  primary: string
  others: string[]
  /** Of deals: values of the others that the one that stays takes over. */
  fields?: Fields
}

/** Folds duplicates into one record, whole or not at all. */
export const merge = ({ workspaceId, kind, primary, others, fields = {} }: Merge) =>
  write({
    run: async () => {
      if (kind === 'companies') {
        await callDatabase('dealwright_merge_companies', {
          p_workspace_id: workspaceId,
          p_name: primary,
          p_company_id: companyIdFromName(primary) ?? '',
          p_duplicate_names: others,
        })
        return
      }
      const records = { p_primary_id: primary, p_duplicate_ids: others }
      if (kind === 'contacts') await callDatabase('dealwright_merge_contacts', records)
      else {
        await callDatabase('dealwright_merge_deals', { ...records, p_fields: fields as Json })
      }
    },
    changes,
    success: 'Merged',
    failure: 'These could not be merged',
  })
