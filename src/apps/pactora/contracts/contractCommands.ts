/*
 * Builds the commands for a single contract and holds the question that comes before every
 * deletion started here. One contract is handled as a list of one, so it takes the same batch
 * functions as a selection in the list.
 */
import { Archive, ArchiveRestore, Pencil, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { batchArchive, batchDelete, batchRestore } from '../records/batchActions.ts'
import type { Contract } from '../records/contracts.ts'

/**
 * Gives false if the question was declined, with nothing deleted, and true only after batchDelete
 * has finished. An error from it reaches the caller instead.
 */
export async function deleteContracts(chosen: readonly Contract[]): Promise<boolean> {
  const [first] = chosen
  // One contract is named in the question, several are only counted: "Delete 3 contracts?".
  const agreed = await confirm({
    title: chosen.length === 1 ? `Delete “${first?.title}”?` : `Delete ${chosen.length} contracts?`,
    description:
      'Text, files, parties and obligations go with it; only the log remains. An archived contract stays and can be restored.',
    confirmLabel: 'Delete',
    destructive: true,
  })
  if (!agreed) return false
  await batchDelete(chosen)
  return true
}

/** What can be done with one contract, in the list and beside it. */
export function contractCommands(
  contract: Contract,
  onEdit: (contract: Contract) => void,
  onDeleted?: () => void,
): Command[] {
  // The id is part of each command id, so that the commands of different contracts stay distinct.
  const { id, is_archived } = contract
  return [
    { id: `contract.edit.${id}`, label: 'Edit', icon: Pencil, run: () => onEdit(contract) },
    is_archived
      ? {
          id: `contract.restore.${id}`,
          label: 'Restore',
          icon: ArchiveRestore,
          run: () => batchRestore([contract]),
        }
      : {
          id: `contract.archive.${id}`,
          label: 'Archive',
          icon: Archive,
          run: () => batchArchive([contract]),
        },
    {
      id: `contract.delete.${id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        // onDeleted runs only after an agreed and finished deletion, so a declined question leaves
        // the caller as it was.
        if (await deleteContracts([contract])) onDeleted?.()
      },
    },
  ]
}
