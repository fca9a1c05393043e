import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { plural } from '#lib/text.ts'
import { type ListedAgreement, moveAgreements } from '../records/agreements.ts'
import { type FolderNode, useInksealFolders } from '../records/folders.ts'

interface MoveDialogProps {
  agreements: readonly Pick<ListedAgreement, 'id' | 'title' | 'folder_id'>[]
  onClose: () => void
}

/** Folders with the names of those above them: "Clients / 2027". */
export const folderPaths = (
  tree: readonly FolderNode[],
  above = '',
): { value: string; label: string }[] =>
  tree.flatMap(({ id, name, children }) => [
    { value: id, label: above + name },
    ...folderPaths(children, `${above}${name} / `),
  ])

export function MoveDialog({ agreements, onClose }: MoveDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const { tree } = useInksealFolders(currentWorkspace?.id)
  const [folder, setFolder] = useState(agreements[0]?.folder_id ?? 'none')
  return (
    <FormDialog
      size="sm"
      title={`Move ${plural(agreements.length, 'agreement')}`}
      submitLabel="Move"
      onClose={onClose}
      onSubmit={async () => {
        await moveAgreements(agreements, folder === 'none' ? null : folder)
      }}
    >
      <Field label="Folder">
        <Select
          value={folder}
          onValueChange={setFolder}
          options={[{ value: 'none', label: 'No folder' }, ...folderPaths(tree)]}
        />
      </Field>
    </FormDialog>
  )
}
