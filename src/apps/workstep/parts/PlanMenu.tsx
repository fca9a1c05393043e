/*
 * Gives a sprint or a milestone its menu of actions, with the caller's own items between editing
 * and deleting. Editing runs straight away, while deleting goes through a question first.
 */
import { Ellipsis, Pencil, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'

interface PlanMenuProps {
  /** "sprint" or "milestone" */
  noun: string
  name: string
  onEdit: () => void
  onRemove: () => Promise<unknown>
  /** What else can be done with it. */
  children?: ReactNode
}

export function PlanMenu({ noun, name, onEdit, onRemove, children }: PlanMenuProps) {
  const remove = async () => {
    // Waits for the answer; a refusal ends here, and onRemove isn't called. The question names the
    // plan, since several menus like this one can stand on a page.
    const isSure = await confirm({
      title: `Delete the ${noun} “${name}”?`,
      description: 'Its tasks stay in the project.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await onRemove()
  }
  return (
    <DropdownMenu
      align="end"
      trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`Actions for ${name}`} />}
    >
      <MenuItem icon={Pencil} onClick={onEdit}>
        Edit
      </MenuItem>
      {children}
      <MenuSeparator />
      <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
        Delete
      </MenuItem>
    </DropdownMenu>
  )
}
