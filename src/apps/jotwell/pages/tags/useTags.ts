import { useQuery } from '@tanstack/react-query'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { TAG_COLORS } from './tagColors.ts'

export type Tag = Row<'tags'>

const none: Tag[] = []
const byName = (a: Tag, b: Tag) => a.name.localeCompare(b.name)

export const tagList = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['tags', workspaceId ?? null],
    tables: ['tags'],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      const tags = await readAll<Tag>((from, to) =>
        supabase
          .from('tags')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('name')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return tags.sort(byName)
    },
  })

/** What went wrong, for the console; the toast has told it in plain words. */
const noted = (tag: string) => (error: unknown) => {
  console.error(tag, error)
  return undefined
}

/** The tags of a workspace. */
export function useTags(workspaceId: string | undefined) {
  const { user } = useAuth()
  const query = useQuery(tagList(workspaceId))

  async function createTag(name: string, color: string = TAG_COLORS[0]): Promise<Tag | null> {
    if (!workspaceId || !user) return null
    const row = { name: name.trim(), color, workspace_id: workspaceId, created_by: user.id }
    const tag = await write({
      run: async () => dataOf(await supabase.from('tags').insert(row).select().single()),
      changes: ['tags'],
      failure: 'Failed to create tag',
    }).catch(noted('Error creating tag:'))
    return tag ?? null
  }

  const updateTag = (id: string, changes: RowChange<'tags'>): Promise<boolean> =>
    write({
      run: async () =>
        dataOf(await supabase.from('tags').update(changes).eq('id', id).select().single()),
      changes: ['tags', 'page_tags'],
      failure: 'Failed to update tag',
    })
      .catch(noted('Error updating tag:'))
      .then(Boolean)

  const deleteTag = (id: string): Promise<boolean> =>
    write({
      run: async () => dataOf(await supabase.from('tags').delete().eq('id', id).select().single()),
      changes: ['tags', 'page_tags'],
      success: 'Tag deleted',
      failure: 'Failed to delete tag',
    })
      .catch(noted('Error deleting tag:'))
      .then(Boolean)

  return {
    tags: query.data ?? none,
    isLoading: query.isLoading,
    createTag,
    updateTag,
    deleteTag,
    refetch: query.refetch,
    TAG_COLORS,
  }
}
