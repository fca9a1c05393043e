import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { entryCommands } from '#core/registers/entryCommands.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { type Entry, nameOf, pluralOf, type Register } from '#core/registers/register.ts'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { useEntryScope } from './useEntryScope.ts'

/** A small list for a screen that shows it in a way of its own: its entries, and everything that can be done with them. */
export function useEntryEditor<Row extends Entry>(register: Register<Row>) {
  const { canEdit } = useFundraiseState()
  const scopeId = useEntryScope(register)
  const { rows, query } = register.records.useList(scopeId)
  const [edited, setEdited] = useState<Row | 'new'>()
  const { id, noun, icon, hint, canAdd = true } = register
  const add: Command = {
    id: `${id}.add`,
    label: `Add ${noun}`,
    icon: Plus,
    available: canEdit && canAdd,
    run: () => setEdited('new'),
  }
  useCommands([add])
  const commandsOf = (row: Row): Command[] =>
    canEdit ? entryCommands(register, row, setEdited) : []
  return {
    rows,
    query,
    add,
    edit: canEdit ? setEdited : undefined,
    commandsOf,
    menuOf: (row: Row): ReactNode => (
      <CommandMenu label={`Actions for ${nameOf(register, row)}`} commands={commandsOf(row)} />
    ),
    /** In place of a list that holds nothing; `offer` is a second way to fill it. */
    emptyState: (offer?: { label: string; onClick: () => unknown }) => (
      <EmptyState
        icon={icon as typeof Plus}
        title={`No ${pluralOf(register)} yet`}
        description={hint}
        command={canEdit && canAdd && add}
        secondaryAction={canEdit ? offer : undefined}
        className="m-auto py-6"
      />
    ),
    /** Belongs somewhere on the screen. */
    dialog: edited && (
      <RegisterDialog
        register={register}
        scopeId={scopeId}
        entry={edited === 'new' ? undefined : edited}
        onClose={() => setEdited(undefined)}
      />
    ),
  }
}
