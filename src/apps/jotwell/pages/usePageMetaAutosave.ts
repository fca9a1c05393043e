import { useEffect, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { openLineDrafts } from '#core/richText/keeping/lineDrafts.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { requireWriter } from '#core/session/requireWriter.ts'
import { toast } from '#core/ui/toast.tsx'
import { keepMeta, type MetaField, type MetaState } from './keepMeta.ts'
import { usePageTree } from './usePageTree.ts'

export const { watch, sendLines } = openLineDrafts('pages')

const readLines = async (id: string) =>
  dataOf(await supabase.from('pages').select('title, description').eq('id', id).maybeSingle())

/** The title and description of one page while they are typed. Another page needs another `key`. */
export function usePageMetaAutosave(
  pageId: string,
  stored: { title: string; description: string | null },
  workspaceId: string | undefined,
) {
  const tree = usePageTree(workspaceId)
  const { title } = stored
  const description = stored.description ?? ''
  const [state, setState] = useState<MetaState>({ title, description, metaSaveStatus: 'idle' })
  const { user } = useAuth()
  const [keeper] = useState(() => {
    const updatePage: typeof tree.updatePage = async (...change) => {
      await requireWriter(user!.id)
      return tree.updatePage(...change)
    }
    const offerOwn = (field: MetaField, typed: string) =>
      toast.warning(
        `Somebody else ${field === 'title' ? 'renamed this page' : 'changed the description'} meanwhile`,
        {
          description: `You had written “${typed}”.`,
          duration: 60_000,
          action: { label: 'Keep mine', onClick: () => keeper.change(field, typed) },
        },
      )
    const pages = { ...tree, updatePage, readLines }
    const keeper = keepMeta(pageId, { title, description }, pages, setState, offerOwn)
    watch(user!.id, pageId, keeper.unsaved)
    return keeper
  })

  useEffect(() => keeper.receive({ title, description }), [keeper, title, description])
  useEffect(() => {
    keeper.come()
    return keeper.leave
  }, [keeper])

  return {
    ...state,
    handleTitleChange: (text: string) => keeper.change('title', text),
    handleDescriptionChange: (text: string) => keeper.change('description', text),
    manualSave: keeper.manualSave,
  }
}
