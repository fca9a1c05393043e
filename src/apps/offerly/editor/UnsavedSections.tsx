/*
 * Lets a writer keep text whose section no longer exists by adding it as a new section of the
 * proposal page and opening that in its editor.
 */
import type { Json } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { StrandedTexts } from '#core/richText/keeping/StrandedTexts.tsx'
import { useOfferly } from '../parts/useOfferly.ts'
import { sections } from '../records/sections.ts'
import { stranded } from '../records/sectionText.ts'

/** What was written in sections that are gone, offered as new ones. */
export function UnsavedSections() {
  const { workspaceId } = useOfferly()
  const { open } = useFrame()
  return (
    <StrandedTexts
      stranded={stranded}
      workspaceId={workspaceId}
      noun="section"
      onKeep={async (title, document) => {
        // A failed add becomes undefined instead of an error, so nothing opens and onKeep answers
        // false. A made section answers true, after its editor was opened.
        const made = await sections
          .add({
            workspace_id: workspaceId!,
            page: 'proposal',
            title,
            body: document as unknown as Json,
          })
          .catch(() => undefined)
        if (made) open(`proposal-editor/${made.id}`)
        return Boolean(made)
      }}
    />
  )
}
