import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { wordCount } from '../text/words.ts'
import { createDocument, logDocumentActivity } from './documents.ts'
import { storePictures } from './storePictures.ts'

export interface DocumentTemplate {
  title: string
  category: string
  content: RichDocument
  /** What is known already of those that the text names. */
  variables: Record<string, string>
}

/** The ways to a new document. Each makes it and opens it; a failure is told, and gives nothing. */
export function useDocumentHandlers() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const workspaceId = currentWorkspace?.id
  return useMemo(() => {
    const make = async (values: Parameters<typeof createDocument>[1]) => {
      if (!workspaceId) return undefined
      const word_count = wordCount(values?.content)
      // A failure was told; the caller goes on without a document.
      const made = await createDocument(workspaceId, { ...values, word_count }).catch(
        () => undefined,
      )
      if (made) open(made.id)
      return made
    }
    return {
      canCreate: reaches(currentWorkspace?.role, 'editor'),
      handleCreateDoc: async (folder_id: string | null = null) => {
        const made = await make({ folder_id })
        if (made) logDocumentActivity({ documentId: made.id, action: 'created' })
      },
      handleUseTemplate: async (template: DocumentTemplate) => make(template),
      handleAIGenerated: async (title: string, content: RichDocument) => {
        const made = await make({ title, content })
        const details = { method: 'ai_generated' }
        if (made) logDocumentActivity({ documentId: made.id, action: 'created', details })
        return made
      },
      handleImported: async (title: string, read: RichDocument) => {
        const content = workspaceId ? await storePictures(read, workspaceId) : read
        const made = await make({ title, content })
        const details = { method: 'imported' }
        if (made) logDocumentActivity({ documentId: made.id, action: 'created', details })
        return made
      },
    }
  }, [workspaceId, currentWorkspace?.role, open])
}
