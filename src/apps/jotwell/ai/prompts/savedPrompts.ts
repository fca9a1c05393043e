import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type SavedPrompt = Row<'ai_saved_prompts'>

const most = 200
export const longestTitle = 120
export const longestBody = 8000

/** A list that can't be read gives nothing. */
const rowsOf = ({ data }: { data: SavedPrompt[] | null }) => data ?? []

/** The prompts offered to the user: their own, and those shared in the workspace. */
export async function listSavedPrompts(workspaceId?: string | null): Promise<SavedPrompt[]> {
  const newest = () =>
    supabase.from('ai_saved_prompts').select().order('updated_at', { ascending: false }).limit(most)
  const lists = await Promise.all([
    newest().then(rowsOf),
    workspaceId
      ? newest().eq('workspace_id', workspaceId).eq('shared', true).then(rowsOf)
      : ([] as SavedPrompt[]),
  ])
  const merged = new Map(lists.flat().map((prompt) => [prompt.id, prompt]))
  return [...merged.values()].sort((a, b) => b.updated_at.localeCompare(a.updated_at))
}

export const savedPrompts = (workspaceId?: string | null) =>
  tableQuery({
    key: ['ai-saved-prompts', workspaceId ?? null],
    tables: ['ai_saved_prompts'],
    read: () => listSavedPrompts(workspaceId),
  })

interface PromptInput {
  id?: string
  title: string
  body: string
  shared?: boolean
  workspaceId?: string | null
}

/** Stores a prompt. A failure is a reason to show, never thrown. */
export async function saveSavedPrompt({
  id,
  title,
  body,
  shared = false,
  workspaceId = null,
}: PromptInput): Promise<{ prompt: SavedPrompt } | { error: string }> {
  const row = {
    title: title.trim().slice(0, longestTitle),
    body: body.trim().slice(0, longestBody),
    workspace_id: workspaceId,
    shared,
  }
  if (!row.title) return { error: 'Title is required' }
  if (!row.body) return { error: 'Prompt body is required' }
  if (shared && !workspaceId) return { error: 'Open a workspace to share a prompt' }

  const usual = id ? 'Could not update prompt' : 'Could not save prompt'
  try {
    const prompts = supabase.from('ai_saved_prompts')
    const user = id ? undefined : (await supabase.auth.getUser()).data.user
    if (!id && !user) return { error: 'Not signed in' }
    const { data, error } = await (user
      ? prompts.insert({ ...row, user_id: user.id })
      : prompts.update(row).eq('id', id ?? '')
    )
      .select()
      .maybeSingle()
    if (!data) return { error: error?.message || usual }
    void refreshTables(['ai_saved_prompts'])
    return { prompt: data }
  } catch (error) {
    return { error: (error instanceof Error && error.message) || usual }
  }
}

export const deleteSavedPrompt = (id: string) =>
  write<void>({
    run: async () => {
      dataOf(await supabase.from('ai_saved_prompts').delete().eq('id', id).select().single())
    },
    changes: ['ai_saved_prompts'],
    success: 'Prompt deleted',
  })
