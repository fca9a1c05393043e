import type { Json } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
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

export interface MergedGroup {
  workspaceId: string
  kind: MergedKind
  /** An id, or a company's name. */
  primary: string
  others: string[]
  /** Of deals: values of the others that the one that stays takes over. */
  fields?: Fields
}

/** How many records were folded into the one that stays: all or, when it fails, none. */
function fold({ workspaceId, kind, primary, others, fields = {} }: MergedGroup): Promise<number> {
  const records = { p_primary_id: primary, p_duplicate_ids: others }
  if (kind === 'contacts') return callDatabase('dealwright_merge_contacts', records)
  if (kind === 'deals') {
    return callDatabase('dealwright_merge_deals', { ...records, p_fields: fields as Json })
  }
  return callDatabase('dealwright_merge_companies', {
    p_workspace_id: workspaceId,
    p_name: primary,
    p_company_id: companyIdFromName(primary) ?? '',
    p_duplicate_names: others,
  })
}

export const merge = (group: MergedGroup) =>
  write({
    run: () => fold(group),
    changes,
    success: 'Merged',
    failure: 'These could not be merged',
  })

const nouns = { contacts: 'contact group', companies: 'company group', deals: 'deal group' }

/** One group after the other; one that fails holds up none of the others. */
export const mergeAll = (groups: readonly MergedGroup[], onProgress: (done: number) => void) =>
  write({
    run: async () => {
      const counts = { merged: 0, skipped: 0, failed: 0 }
      for (const [index, group] of groups.entries()) {
        onProgress(index)
        try {
          counts[(await fold(group)) > 0 ? 'merged' : 'skipped'] += 1
        } catch (error) {
          // Somebody else merged or deleted it meanwhile.
          counts[toBackendError(error).code === 'PT404' ? 'skipped' : 'failed'] += 1
        }
      }
      const { merged, skipped, failed } = counts
      const told = [
        `Merged ${counted(merged, nouns[groups[0]!.kind])}`,
        skipped > 0 && `${skipped} skipped`,
        failed > 0 && `${failed} failed`,
      ]
      const text = told.filter(Boolean).join(', ')
      if (failed > 0) toast.warning(text)
      else if (merged > 0) toast.success(text)
    },
    changes,
  })
