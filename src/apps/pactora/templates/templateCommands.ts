/*
 * Builds the actions that a template's menu offers. Editing is left to the caller, while the
 * others write by themselves. Each id ends in the template's id, which keeps the commands of many
 * listed templates apart.
 */
import { Copy, Pencil, Power, PowerOff, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type ContractTemplate, templates } from '../records/templates.ts'
import { copyTemplate } from './templateActions.ts'

export const templateCommands = (
  { id, name, is_active }: ContractTemplate,
  onEdit: () => void,
): Command[] => [
  { id: `template.edit.${id}`, label: 'Edit', icon: Pencil, run: onEdit },
  { id: `template.copy.${id}`, label: 'Duplicate', icon: Copy, run: () => copyTemplate(id) },
  {
    id: `template.switch.${id}`,
    label: is_active ? 'Deactivate' : 'Activate',
    icon: is_active ? PowerOff : Power,
    // Flips the value the menu was built with, so the change matches the label that was clicked.
    run: () => templates.update({ id, is_active: !is_active }),
  },
  {
    id: `template.delete.${id}`,
    label: 'Delete',
    icon: Trash2,
    destructive: true,
    run: async () => {
      // Nothing is removed before the answer is there.
      const agreed = await confirm({
        title: `Delete “${name}”?`,
        description: 'Contracts that were drawn up from it stay as they are.',
        confirmLabel: 'Delete',
        destructive: true,
      })
      if (agreed) await templates.remove(id)
    },
  },
]
