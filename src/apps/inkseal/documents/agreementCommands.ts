import { Ban, Download, FolderInput, PenLine, Tag, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { plural } from '#lib/text.ts'
import { deleteAgreements, type ListedAgreement, voidAgreements } from '../records/agreements.ts'
import { downloadAgreementFiles } from './downloadAgreementFiles.ts'

/** Still on its way, or not yet: it can be withdrawn. */
export const isClosable = (status: string): boolean =>
  !['completed', 'declined', 'voided'].includes(status)

interface Steps {
  onMove: (agreements: ListedAgreement[]) => void
  onTag: (agreements: ListedAgreement[]) => void
  onEditFields: (ids: string[]) => void
}

/** What can be done with one agreement or with many. */
export function agreementCommands(
  agreements: ListedAgreement[],
  { onMove, onTag, onEditFields }: Steps,
): Command[] {
  const ids = agreements.map(({ id }) => id)
  const drafts = agreements.filter(({ status }) => status === 'draft').map(({ id }) => id)
  const open = agreements.filter(({ status }) => isClosable(status))
  const id = (verb: string) => `agreements.${verb}.${ids.length === 1 ? ids[0] : 'selected'}`
  return [
    { id: id('move'), label: 'Move', icon: FolderInput, run: () => onMove(agreements) },
    { id: id('tag'), label: 'Tag', icon: Tag, run: () => onTag(agreements) },
    {
      id: id('download'),
      label: 'Download',
      icon: Download,
      available: agreements.some(({ has_file }) => has_file),
      run: () => downloadAgreementFiles(ids),
    },
    {
      id: id('fields'),
      label: 'Place fields',
      icon: PenLine,
      available: drafts.length > 0 && drafts.length === ids.length,
      run: () => onEditFields(drafts),
    },
    {
      id: id('void'),
      label: 'Void',
      icon: Ban,
      available: open.length > 0,
      destructive: true,
      run: () => askToVoid(open),
    },
    {
      id: id('delete'),
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const isSure = await confirm({
          title: `Delete ${namesOf(agreements)}?`,
          description: 'Their signers, comments and history are deleted with them, for good.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await deleteAgreements(agreements)
      },
    },
  ]
}

type Named = Pick<ListedAgreement, 'id' | 'title'>

const namesOf = ([first, ...others]: readonly Named[]) =>
  others.length === 0 ? `“${first?.title}”` : plural(others.length + 1, 'agreement')

/** True once it was done. */
export async function askToVoid(agreements: readonly Named[]): Promise<boolean> {
  const isSure = await confirm({
    title: `Void ${namesOf(agreements)}?`,
    description: 'Nobody can sign any more, and the links stop working. This can’t be taken back.',
    confirmLabel: 'Void',
    destructive: true,
  })
  if (!isSure) return false
  await voidAgreements(agreements)
  return true
}
