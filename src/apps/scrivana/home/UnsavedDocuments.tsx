import { useFrame } from '#core/frame/useFrame.ts'
import { StrandedTexts } from '#core/richText/keeping/StrandedTexts.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { createDocument } from '../records/documents.ts'
import { stranded } from '../records/documentText.ts'
import { wordCount } from '../text/words.ts'

/** What was written in documents that are gone, offered as new ones. */
export function UnsavedDocuments() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  return (
    <StrandedTexts
      stranded={stranded}
      workspaceId={currentWorkspace?.id}
      noun="document"
      onKeep={async (title, content) => {
        const values = { title, content, word_count: wordCount(content) }
        const made = await createDocument(currentWorkspace!.id, values).catch(() => undefined)
        if (made) open(made.id)
        return Boolean(made)
      }}
    />
  )
}
