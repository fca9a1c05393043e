import { StrandedTexts } from '#core/richText/keeping/StrandedTexts.tsx'
import { stranded } from './pageText.ts'
import { useJotwell } from './useJotwell.ts'

/** What was written on pages that are gone, offered as new ones. */
export function UnsavedPages() {
  const { workspaceId, tree, open } = useJotwell()
  return (
    <StrandedTexts
      stranded={stranded}
      workspaceId={workspaceId}
      noun="page"
      onKeep={async (title, document) => {
        const id = crypto.randomUUID()
        const page = { id, title, content_tiptap: document as never }
        const isMade = await tree.createPages([page], null)
        if (isMade) open(id)
        return isMade
      }}
    />
  )
}
