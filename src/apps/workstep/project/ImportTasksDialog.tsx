/*
 * Turns the rows of a table into tasks of the open project. The shared import dialog hands over
 * the records twice: first for a summary of what will be left out or added, then for the import
 * itself. Both passes use the same lookups for sections, labels and people, so the summary agrees
 * with the result. New sections are stored before the tasks that refer to them.
 */
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { readTags } from '#lib/tagText.ts'
import { nameKey } from '#lib/text.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from './projectTasks.ts'
import { priorityNamed, statusNamed, taskFields, tasksOfFile } from './taskFile.ts'

/** Tasks from a table in a file. Nobody is told of them, and no rule acts. */
export default function ImportTasksDialog({ onClose }: { onClose: () => void }) {
  const { sections, addSections, addTasks } = useProject()
  const { labels } = useWorkstepApp()
  const people = useTeam()
  // Names are compared by their keys on both sides, here and in the next two lookups. When two
  // entries share a key, the first one found wins.
  const sectionOf = (name = '') =>
    sections.find((section) => nameKey(section.name) === nameKey(name))
  const labelOf = (text: string) => labels.find(({ name }) => nameKey(name) === nameKey(text))
  const personOf = (text = '') =>
    people.find(({ name, email }) => [nameKey(name), nameKey(email)].includes(nameKey(text)))
  return (
    <TableImportDialog
      title="Import tasks"
      noun="task"
      fields={taskFields}
      plan={(records) => {
        // Collects the texts that a lookup can't place, each spelling once. Empty cells fall out
        // through the empty array, and a labels cell is first split into its tags.
        const unknown = (
          key: 'assignee' | 'section' | 'labels' | 'status' | 'priority',
          isKnown: (text: string) => unknown,
        ) => {
          const named = records.flatMap(({ values }) =>
            key === 'labels' ? readTags(values.labels ?? '') : values[key] || [],
          )
          return [...new Set(named.filter((text) => !isKnown(text)))]
        }
        // None of this stops the import. Lists without names are dropped below, and a long one
        // shows five names: with 8 unknown labels it ends in "and 3 more".
        const leftOut = [
          ['Not in the workspace, and so left out as assignees', unknown('assignee', personOf)],
          ['New sections, which will be added', unknown('section', sectionOf)],
          ['Unknown labels, left out', unknown('labels', labelOf)],
          ['Unknown statuses, read as to do', unknown('status', statusNamed)],
          ['Unknown priorities, read as none', unknown('priority', priorityNamed)],
        ] as const
        const told = leftOut.filter(([, names]) => names.length > 0)
        return (
          <Notice tone={told.length ? 'warning' : 'info'}>
            {counted(records.length, 'task')} can be imported. Nobody is told because of it.
            {told.map(([words, names]) => (
              <span key={words} className="block">
                {words}: {names.slice(0, 5).join(', ')}
                {names.length > 5 && ` and ${names.length - 5} more`}
              </span>
            ))}
          </Notice>
        )
      }}
      onImport={async (records) => {
        // Rows without a section add nothing here. Names with the same key become one new section,
        // which takes the spelling of the last such row.
        const named = records.flatMap(({ values }) => values.section?.trim() || [])
        const fresh = [...new Map(named.map((name) => [nameKey(name), name])).values()].filter(
          (name) => !sectionOf(name),
        )
        const added = fresh.length > 0 ? addSections(fresh) : undefined
        // A task can't be stored before the section that it stands in.
        await added?.stored
        // The sections known to this function are those from before the import. A new one is
        // therefore found by its place in the fresh list, which is also its place among the added
        // ids. Unknown people and labels come out as undefined.
        const tasks = tasksOfFile(records, {
          sectionOf: (name) =>
            sectionOf(name)?.id ??
            added?.ids[fresh.findIndex((each) => nameKey(each) === nameKey(name))],
          personOf: (name) => personOf(name)?.userId,
          labelOf: (name) => labelOf(name)?.id,
        })
        // The second argument marks the tasks as an import.
        addTasks(tasks, true)
        toast.success(`${counted(records.length, 'task')} imported`)
      }}
      onClose={onClose}
    />
  )
}
