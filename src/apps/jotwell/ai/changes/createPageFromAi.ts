import { type Json, supabase } from '#core/data/client.ts'
import { dataOf, messageOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { answerDocument } from './answerDocument.ts'

export interface ProposedPage {
  title: string
  markdown: string
  /** The page under which it goes; nothing for the top level. */
  parentId?: string | null
}

/** Turns what the assistant wrote into a page. True when it is there; a toast says what became of it. */
export async function createPageFromAi(
  workspaceId: string | undefined,
  { title, markdown, parentId = null }: ProposedPage,
): Promise<boolean> {
  if (!workspaceId) {
    toast.error('No workspace selected')
    return false
  }
  const { data } = await supabase.auth.getUser()
  if (!data.user) {
    toast.error('Not signed in')
    return false
  }
  try {
    const [space, position] = await Promise.all([
      parentId ? spaceOf(parentId) : 'workspace',
      lastPosition(workspaceId, parentId),
    ])
    const row = {
      workspace_id: workspaceId,
      parent_id: parentId,
      title,
      position: Math.max(0, position) + 1,
      created_by: data.user.id,
      space,
      content_tiptap: answerDocument(markdown) as unknown as Json,
      ...(space === 'private' && { sidebar_section: 'private' }),
    }
    dataOf(await supabase.from('pages').insert(row).select('id').single())
    toast.success(`Created "${title}"`)
    return true
  } catch (error) {
    toast.error(`Couldn't create page: ${messageOf(error) || 'unknown error'}`)
    return false
  } finally {
    void refreshTables(['pages'])
  }
}

async function spaceOf(pageId: string): Promise<string> {
  const { data } = await supabase.from('pages').select('space').eq('id', pageId).maybeSingle()
  return data?.space || 'workspace'
}

async function lastPosition(workspaceId: string, parentId: string | null): Promise<number> {
  const siblings = supabase.from('pages').select('position').eq('workspace_id', workspaceId)
  const found = await (parentId
    ? siblings.eq('parent_id', parentId)
    : siblings.is('parent_id', null)
  )
    .order('position', { ascending: false })
    .limit(1)
  return dataOf(found)?.[0]?.position ?? 0
}
