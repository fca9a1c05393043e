import { changeTags } from '#core/tags/changeTags.ts'
import { TagEditor as Editor } from '#core/tags/TagEditor.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useAgreementTotals } from '../records/agreements.ts'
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
      onAdd={(tag) => changeTags('inkseal_documents', ids, { add: tag })}
      onRemove={(tag) => changeTags('inkseal_documents', ids, { remove: tag })}
    />
  )
}
