import { Archive, ArchiveRestore, Pencil } from 'lucide-react'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { type FinanceItem, toggleActive } from './useItems.ts'

async function archive(item: FinanceItem, figure: (value: number) => string) {
  const { name, track_inventory, quantity_on_hand, usage_unit } = item
  const agreed = await confirm({
    title: `Archive “${name}”?`,
    description: (
      <>
        Archived items are hidden from pickers on invoices, bills, and estimates. Existing documents
        that reference this item are not affected. You can restore it at any time from the Archived
        tab.
        {track_inventory && quantity_on_hand > 0 && (
          <span className="mt-3 block rounded-md bg-warning-tint px-3 py-2 text-foreground">
            Heads up — this item still has {figure(quantity_on_hand)}
            {usage_unit && ` ${usage_unit}`} on hand.
          </span>
        )}
      </>
    ),
    confirmLabel: 'Archive',
  })
  if (agreed) await toggleActive({ ...item, is_active: false })
}

async function restore(item: FinanceItem) {
  const agreed = await confirm({
    title: `Restore ${item.name}?`,
    description:
      'Restored items become available again in invoices, bills, estimates, purchase orders, and item pickers.',
    confirmLabel: 'Restore',
  })
  if (agreed) await toggleActive({ ...item, is_active: true })
}

interface ItemRowActionsProps {
  item: FinanceItem
  onEdit: (item: FinanceItem) => void
}

/** What can be done with an item where it is listed. */
export function ItemRowActions({ item, onEdit }: ItemRowActionsProps) {
  const { figure } = useFinanceFormats()
  return (
    <span className="flex justify-end">
      <IconButton
        icon={Pencil}
        size="icon-sm"
        label={`Edit item ${item.name}`}
        onClick={() => onEdit(item)}
      />
      {item.is_active ? (
        <IconButton
          icon={Archive}
          size="icon-sm"
          label={`Archive item ${item.name}`}
          onClick={() => archive(item, figure)}
        />
      ) : (
        <IconButton
          icon={ArchiveRestore}
          size="icon-sm"
          label={`Restore item ${item.name}`}
          onClick={() => restore(item)}
        />
      )}
    </span>
  )
}
