/*
 * Builds the commands that a list offers for one automation, such as pausing, copying or deleting
 * it. Each closes over the row it was built from, so the commands have to be built again when the
 * row changes. The work itself is done by the functions and record sets in automations.ts.
 */
import { CirclePause, Copy, LayoutTemplate, RefreshCw, Trash } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { plural } from '#lib/text.ts'
import {
  type Automation,
  automations,
  duplicateAutomation,
  processContacts,
  saveAutomation,
  storedTemplates,
  totalsOf,
} from './automations.ts'

/** What can be done with an automation in a list. */
export const automationCommands = (automation: Automation): Command[] => {
  const { id, workspace_id, name, description, status, trigger_type, trigger_config, nodes } =
    automation
  return [
    {
      id: `automation.pause.${id}`,
      label: 'Pause',
      icon: CirclePause,
      available: status === 'active',
      run: () => saveAutomation(id, { status: 'paused' }, 'Paused'),
    },
    {
      id: `automation.process.${id}`,
      label: 'Take on who is due',
      icon: RefreshCw,
      available: status === 'active',
      run: () => processContacts(id),
    },
    {
      id: `automation.duplicate.${id}`,
      label: 'Duplicate',
      icon: Copy,
      run: () => duplicateAutomation(automation),
    },
    {
      id: `automation.template.${id}`,
      label: 'Save as template',
      icon: LayoutTemplate,
      // The steps are stored as they are, still pointing at this automation's mails. Copies of
      // those mails are made later, when deployTemplate turns the template into a draft.
      run: () =>
        storedTemplates.add({
          workspace_id,
          name,
          description,
          trigger_type,
          trigger_config,
          steps: nodes,
        }),
    },
    {
      id: `automation.remove.${id}`,
      label: 'Delete',
      icon: Trash,
      destructive: true,
      run: async () => {
        // Read from the stored totals; a count of 0 leaves the description out of the question.
        const { active } = totalsOf(automation)
        const question = {
          title: `Delete “${name}”?`,
          description: active
            ? `${plural(active, 'reader')} on the way will hear nothing more of it.`
            : undefined,
          confirmLabel: 'Delete',
          destructive: true,
        }
        // Nothing is removed unless the question is answered with yes.
        if (await confirm(question)) await automations.remove(id)
      },
    },
  ]
}
