import { useCallback } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { pageText } from './pageText.ts'
import type { Space } from './pageTree.ts'
import { usePageTree } from './usePageTree.ts'

/** What the app's screens share: the workspace's pages, what the reader may do, and the way to a page. */
export function useJotwell() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const tree = usePageTree(currentWorkspace?.id)
  const { createPage } = tree
  const addPage = useCallback(
    async (parentId: string | null = null, space?: Space) => {
      const page = await createPage(undefined, parentId, undefined, { space })
      if (!page) return
      // Known to be empty, it needn't be read before someone can write.
      const text = { revision: page.content_revision, document: null }
      queryClient.setQueryData(pageText(page.id).queryKey, text)
      open(page.id)
    },
    [createPage, open],
  )
  return {
    workspaceId: currentWorkspace?.id,
    canEdit: reaches(currentWorkspace?.role, 'editor'),
    tree,
    open,
    /** Makes an empty page and opens it. */
    addPage,
  }
}
