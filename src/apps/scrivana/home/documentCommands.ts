import {
  Archive,
  ArchiveRestore,
  Copy,
  FolderInput,
  Pencil,
  Star,
  StarOff,
  Trash2,
} from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import {
  changeDocuments,
  deleteDocuments,
  duplicateDocuments,
  type ScrivanaDocument,
  titleOf,
  updateDocuments,
} from '../records/documents.ts'

interface Dialogs {
  onRename: (document: ScrivanaDocument) => void
  onMove: (documents: ScrivanaDocument[]) => void
}

async function remove(documents: readonly ScrivanaDocument[]) {
  const [first] = documents
  const one = documents.length === 1 && first
  const agreed = await confirm({
    title: one ? `Delete “${titleOf(one)}”?` : `Delete ${documents.length} documents?`,
    description:
      'Its text, versions and comments are gone for good. An archived document stays and can be restored.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  if (agreed) await deleteDocuments(documents)
}

/** What can be done with one document of the list, or with all selected ones. */
export function documentCommands(
  documents: ScrivanaDocument[],
  { onRename, onMove }: Dialogs,
): Command[] {
  const isStarred = documents.every(({ is_starred }) => is_starred)
  const isArchived = documents.every(({ is_archived }) => is_archived)
  const [first] = documents
  return [
    ...(documents.length === 1 && first
      ? [{ id: 'documents.rename', label: 'Rename…', icon: Pencil, run: () => onRename(first) }]
      : []),
    {
      id: 'documents.star',
      label: isStarred ? 'Remove star' : 'Star',
      icon: isStarred ? StarOff : Star,
      run: () => updateDocuments(documents, { is_starred: !isStarred }),
    },
    {
      id: 'documents.duplicate',
      label: 'Duplicate',
      icon: Copy,
      run: () => duplicateDocuments(documents),
    },
    { id: 'documents.move', label: 'Move…', icon: FolderInput, run: () => onMove(documents) },
    {
      id: 'documents.archive',
      label: isArchived ? 'Restore' : 'Archive',
      icon: isArchived ? ArchiveRestore : Archive,
      run: () =>
        changeDocuments(
          documents,
          { is_archived: !isArchived },
          isArchived ? 'restored' : 'archived',
        ),
    },
    {
      id: 'documents.delete',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: () => remove(documents),
    },
  ]
}
