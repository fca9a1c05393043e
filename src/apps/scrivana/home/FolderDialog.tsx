import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { folderRecords, type ScrivanaFolder } from '../records/folders.ts'

interface FolderDialogProps {
  /** The one to rename; without it, a new one is made. */
  folder?: ScrivanaFolder
  parentId?: string | null
  onClose: () => void
}

export function FolderDialog({ folder, parentId = null, onClose }: FolderDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const [name, setName] = useState(folder?.name ?? '')
  const save = async () => {
    const values = { name: name.trim() || 'New Folder' }
    if (folder) await folderRecords.update({ id: folder.id, ...values })
    else {
      await folderRecords.add({
        ...values,
        parent_id: parentId,
        workspace_id: currentWorkspace?.id ?? '',
      })
    }
  }
  return (
    <FormDialog
      title={folder ? 'Rename folder' : 'New folder'}
      submitLabel={folder ? 'Rename' : 'Create'}
      size="sm"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} placeholder="New Folder" maxLength={120} />
      </Field>
    </FormDialog>
  )
}
