/*
 * Builds the commands offered for one entry, from the register's description and the row as it was
 * read. `entryCommands` puts the register's own actions first, then the steps from `nextSteps`,
 * then edit and delete. Whether the person may edit at all is not asked here; the caller decides
 * that before calling. A step writes through `records.update` together with the values from
 * `stillSo`, which say what the row held when the command was built.
 */
import { ArrowRight, Pencil, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { statusChange } from './formValues.ts'
import { type Entry, nameOf, type Register, statusOf } from './register.ts'

/** The statuses that are open to an entry. */
export function nextSteps<Row extends Entry>(register: Register<Row>, row: Row): Command[] {
  const { id, records, statuses } = register
  if (!(register.isOpen?.(row) ?? true)) return []
  const current = statusOf(register, row)
  return Object.entries(statuses?.values ?? {}).flatMap(([status, look]): Command[] => {
    const { verb, icon = ArrowRight, from, when, question, isDestructive } = look
    // A status without a verb is never offered, and one without `from` can be reached from any
    // other. In a register where `back` has from ['out'], an entry that is 'asked' doesn't get
    // that step.
    if (!verb || status === current || (from && !from.includes(current))) return []
    if (when && !when(row)) return []
    return [
      {
        id: `${id}.${status}.${row.id}`,
        label: verb,
        icon,
        destructive: isDestructive,
        run: async () => {
          const title = `${verb} “${nameOf(register, row)}”?`
          const asked = question && {
            title,
            description: question,
            confirmLabel: verb,
            destructive: isDestructive,
          }
          // Without a `question` the step runs at once; with one, declining leaves the entry as it
          // was.
          if (asked && !(await confirm(asked))) return
          await records.update(
            { id: row.id, ...statusChange(register, status) } as never,
            stillSo(register, row),
          )
        },
      },
    ]
  })
}

/** Somebody else may have decided since the list was read: their decision stands. */
function stillSo<Row extends Entry>({ statuses, decidedOn = [] }: Register<Row>, row: Row): never {
  // Empty columns are left out below: a row with status 'out' and an empty `decidedOn` column
  // gives only { status: 'out' }. A register without statuses gives an empty object.
  const columns = statuses ? [statuses.column, ...decidedOn] : []
  return Object.fromEntries(
    columns.flatMap((column) => (row[column] == null ? [] : [[column, row[column]]])),
  ) as never
}

/** What can be done with one entry: its own actions, the statuses that are open to it, edit and delete. */
export function entryCommands<Row extends Entry>(
  register: Register<Row>,
  row: Row,
  edit: (row: Row) => void,
): Command[] {
  const { id, records, actions, canChange = true, canRemove = true, removal } = register
  const isOpen = register.isOpen?.(row) ?? true
  const change: Command = {
    id: `${id}.edit.${row.id}`,
    label: 'Edit',
    icon: Pencil,
    run: () => edit(row),
  }
  const remove: Command = {
    id: `${id}.remove.${row.id}`,
    label: 'Delete',
    icon: Trash2,
    destructive: true,
    run: async () => {
      const title = `Delete “${nameOf(register, row)}”?`
      const question = { title, description: removal, confirmLabel: 'Delete', destructive: true }
      if (await confirm(question)) await records.remove(row.id)
    },
  }
  // A closed entry keeps its own actions, as `isOpen` is checked for the steps, edit and delete
  // alone.
  return [
    ...(actions?.(row) ?? []),
    ...nextSteps(register, row),
    ...(isOpen && canChange ? [change] : []),
    ...(isOpen && canRemove ? [remove] : []),
  ]
}
