import { type Json, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { readObject } from '#lib/read.ts'
import type { FieldValues } from '#lib/templates/variable.ts'
import type { StudioDraft } from '../template.ts'

/** A draft as the list shows it, without its text. */
export interface DraftSummary {
  id: string
  title: string
  templateName: string
  category: string
  context: FieldValues
  updated_at: string
}

/** The newest so many are listed; older ones stay stored. */
const mostListed = 200

const rows = () => supabase.from('sharewick_studio_drafts')

export const draftsOf = (companyId: string | null | undefined) =>
  tableQuery<DraftSummary[]>({
    key: ['sharewick-studio-drafts', companyId ?? null],
    tables: ['sharewick_studio_drafts'],
    enabled: Boolean(companyId),
    read: async (signal) => {
      const found = dataOf(
        await rows()
          .select('id, title, template_name, category, context, updated_at')
          .eq('company_id', companyId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(mostListed)
          .abortSignal(signal),
      )
      return (found ?? []).map(({ template_name, context, ...draft }) => ({
        ...draft,
        templateName: template_name,
        context: readObject(context) as FieldValues,
      }))
    },
  })

export async function readDraft(id: string): Promise<StudioDraft> {
  const row = dataOf(await rows().select().eq('id', id).maybeSingle())
  if (!row) throw new BackendError('refused', 'This draft no longer exists.')
  const { title, context, created_at, updated_at } = row
  const draft = readObject(row.draft) as unknown as StudioDraft
  return {
    ...draft,
    id,
    title,
    context: readObject(context) as FieldValues,
    created_at,
    updated_at,
  }
}

/**
 * Stores a draft and returns when that was. `seen` is the time of the state that it was changed
 * from: if someone else has saved since then, theirs stays and this fails as a conflict.
 */
export async function storeDraft(
  companyId: string,
  draft: StudioDraft,
  seen: string | undefined,
): Promise<string> {
  const { id, title, context, created_at, updated_at, ...rest } = draft
  const values = {
    title,
    template_name: draft.templateName,
    category: draft.category,
    context: context as Json,
    draft: rest as unknown as Json,
  }
  const change = seen
    ? rows().update(values).eq('id', id).eq('updated_at', seen)
    : // Again after an answer that was lost, too.
      rows().upsert({ id, company_id: companyId, ...values })
  const [stored] = dataOf(await change.select('updated_at')) ?? []
  void refreshTables(['sharewick_studio_drafts'])
  if (stored) return stored.updated_at
  const exists = dataOf(await rows().select('id').eq('id', id).maybeSingle())
  throw exists
    ? new BackendError('conflict', 'Someone else has changed this draft meanwhile.')
    : new BackendError('refused', 'This draft was deleted, or you may not change it any more.')
}

export const deleteDraft = (id: string) =>
  write<void>({
    run: async () => {
      const gone = dataOf(await rows().delete().eq('id', id).select('id')) ?? []
      if (gone.length === 0) throw new BackendError('refused', 'You can’t delete this draft.')
    },
    changes: ['sharewick_studio_drafts'],
    success: 'Draft deleted',
  })
