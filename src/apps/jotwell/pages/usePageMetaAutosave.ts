import { useEffect, useState } from 'react'
import { openLineDrafts } from '#core/richText/keeping/lineDrafts.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { requireWriter } from '#core/session/requireWriter.ts'
import { keepMeta, type MetaState } from './keepMeta.ts'
import { usePageTree } from './usePageTree.ts'

export const { watch, sendLines } = openLineDrafts('pages')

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
    const keeper = keepMeta(pageId, { title, description }, { ...tree, updatePage }, setState)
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
