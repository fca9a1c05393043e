import { TagEditor as Editor } from '#core/tags/TagEditor.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { changeTag, useAgreementTotals } from '../records/agreements.ts'
import { tagRecords } from '../records/tags.ts'
import { useTagColors } from './tagLooks.ts'

interface TagEditorProps {
  agreements: readonly { id: string; tags: readonly string[] }[]
}

/** The tags of one agreement, or of several at once. */
export function TagEditor({ agreements }: TagEditorProps) {
  const { currentWorkspace } = useWorkspace()
  const { rows } = tagRecords.useList(currentWorkspace?.id)
  const totals = useAgreementTotals(currentWorkspace?.id)
  const colorOf = useTagColors()
  const ids = agreements.map(({ id }) => id)
  return (
    <Editor
      tagged={agreements.map(({ tags }) => tags)}
      known={[...rows.map(({ name }) => name), ...Object.keys(totals.data?.tags ?? {})]}
      colorOf={colorOf}
      onAdd={(tag) => changeTag(ids, { add_tag: tag })}
      onRemove={(tag) => changeTag(ids, { remove_tag: tag })}
    />
  )
}
