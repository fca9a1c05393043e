import { type Json, supabase } from '#core/data/client.ts'
import { dataOf, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Fields } from '#core/live/keptChange.ts'
import { offerUndo } from '#core/live/offerUndo.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { companyIdFromName } from '#lib/deals/names.ts'

export type MergedKind = 'contacts' | 'companies' | 'deals'

const changes = [
  'dealwright_merges',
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

/** What was merged, the newest first. */
export const merges = defineRecords({
  table: 'dealwright_merges',
  key: 'dealwright-merges',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
})

/** Everything is again as it was, but for what somebody has changed since. */
export const undoMerge = (mergeId: string) =>
  write({
    run: () => callDatabase('dealwright_undo_merge', { p_merge_id: mergeId }),
    changes,
    failure: 'This merge could not be taken back',
  })

/** Takes back the newest merge into each of these, the last one first. */
async function undoGroups(groups: readonly MergedGroup[]) {
  for (const { workspaceId, kind, primary } of groups.toReversed()) {
    const found = dataOf(
      await supabase
        .from('dealwright_merges')
        .select('id')
        .match({ workspace_id: workspaceId, kind, record: primary })
        .is('undone_at', null)
        .order('created_at', { ascending: false })
        .limit(1),
    )
    if (found?.[0]) await undoMerge(found[0].id)
  }
}

export async function merge(group: MergedGroup) {
  await write({ run: () => fold(group), changes, failure: 'These could not be merged' })
  offerUndo('Merged', () => undoGroups([group]))
}

const nouns = { contacts: 'contact group', companies: 'company group', deals: 'deal group' }

/** One group after the other; one that fails holds up none of the others. */
export const mergeAll = (groups: readonly MergedGroup[], onProgress: (done: number) => void) =>
  write({
    run: async () => {
      const merged: MergedGroup[] = []
      const counts = { skipped: 0, failed: 0 }
      for (const [index, group] of groups.entries()) {
        onProgress(index)
        try {
          if ((await fold(group)) > 0) merged.push(group)
          else counts.skipped += 1
        } catch (error) {
          // Somebody else merged or deleted it meanwhile.
          counts[toBackendError(error).code === 'PT404' ? 'skipped' : 'failed'] += 1
        }
      }
      const { skipped, failed } = counts
      const told = [
        `Merged ${counted(merged.length, nouns[groups[0]!.kind])}`,
        skipped > 0 && `${skipped} skipped`,
        failed > 0 && `${failed} failed`,
      ]
      const text = told.filter(Boolean).join(', ')
      if (merged.length > 0) offerUndo(text, () => undoGroups(merged))
      if (failed > 0) toast.warning(text)
    },
    changes,
  })
