import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { changeDocuments, type ScrivanaDocument } from '../records/documents.ts'
import { folderOptions, folderRecords } from '../records/folders.ts'

interface MoveDialogProps {
  documents: ScrivanaDocument[]
  onClose: () => void
}

export function MoveDialog({ documents, onClose }: MoveDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const { rows: folders } = folderRecords.useList(currentWorkspace?.id)
  const [folderId, setFolderId] = useState(documents[0]?.folder_id ?? '')
  return (
    <FormDialog
      title={documents.length > 1 ? `Move ${documents.length} documents` : 'Move document'}
      submitLabel="Move"
      size="sm"
      onSubmit={async () => {
        await changeDocuments(documents, { folder_id: folderId || null }, 'moved')
      }}
      onClose={onClose}
    >
      <Field label="Folder">
        <Select
          value={folderId}
          onValueChange={setFolderId}
          options={[{ value: '', label: 'No folder' }, ...folderOptions(folders)]}
        />
      </Field>
    </FormDialog>
  )
}
