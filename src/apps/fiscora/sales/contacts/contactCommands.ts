import { Archive, ArchiveRestore, Merge, Pencil } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { canArchiveContact, describeArchiveCheck } from '#lib/trade/contacts.ts'
import { financeToast } from '../../kit/financeToast.ts'
import type { useConfirm } from '../../kit/useConfirm.ts'
import type { FinanceContact } from '../../trade/ContactPicker.tsx'
import { contacts } from '../../trade/choices.ts'

interface Options {
  canEdit: boolean
  others: readonly FinanceContact[]
  confirm: ReturnType<typeof useConfirm>
  onEdit: () => void
  onMerge: () => void
}

/** What can be done with a contact, in the list and on its card. */
export function contactCommands(
  contact: FinanceContact,
  { canEdit, others, confirm, onEdit, onMerge }: Options,
): Command[] {
  const { id, name, is_active, merged_into_id } = contact
  const archive = async () => {
    const check = canArchiveContact(contact, others)
    if (!check.ok) return void financeToast.warn(describeArchiveCheck(check))
    const agreed = await confirm({
      title: `Archive ${name}?`,
      description:
        'Archived contacts are hidden from pickers but remain on existing transactions. You can restore them later.',
      confirmLabel: 'Archive',
    })
    if (agreed) await contacts.update({ id, is_active: false })
  }
  const restore = async () => {
    const agreed = await confirm({
      title: `Restore ${name}?`,
      description: 'Restored contacts appear in pickers and active customer/vendor lists again.',
      confirmLabel: 'Restore',
    })
    if (agreed) await contacts.update({ id, is_active: true })
  }
  return [
    {
      id: `contact.archive.${id}`,
      label: is_active ? 'Archive' : 'Restore',
      icon: is_active ? Archive : ArchiveRestore,
      available: canEdit && !merged_into_id,
      run: is_active ? archive : restore,
    },
    {
      id: `contact.merge.${id}`,
      label: 'Merge',
      icon: Merge,
      available: canEdit && !merged_into_id,
      run: onMerge,
    },
    { id: `contact.edit.${id}`, label: 'Edit', icon: Pencil, available: canEdit, run: onEdit },
  ]
}
