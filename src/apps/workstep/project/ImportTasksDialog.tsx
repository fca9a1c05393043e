import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { TableField } from '#lib/tables/fields.ts'
import { readTags } from '#lib/tagText.ts'
import { priorities, statuses } from '#lib/tasks/task.ts'
import { nameKey } from '#lib/text.ts'
import { useTeam } from '../parts/useTeam.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import type { NewTask } from '../records/taskActions.ts'
import { useProject } from './projectTasks.ts'

const keyOf = (text = '') => nameKey(text).replace(/[\s_-]+/g, '_')
const statusNamed = (text: string | undefined) => {
  const key = keyOf(text)
  if (['completed', 'complete', 'closed', 'yes', 'true'].includes(key)) return 'done'
  return statuses.find((status) => status.replace('_', '') === key.replaceAll('_', ''))
}
const priorityNamed = (text: string | undefined) =>
  priorities.find((priority) => priority === keyOf(text))

const fields = [
  {
    key: 'title',
    label: 'Title',
    required: true,
    headers: ['Task', 'Name', 'Summary'],
    check: (value: string) => (value.length > 1000 ? 'Longer than 1,000 characters' : undefined),
  },
  { key: 'section', label: 'Section', headers: ['Column', 'List', 'Group'] },
  {
    key: 'status',
    label: 'Status',
    help: 'To do, in progress, in review, blocked or done.',
  },
  {
    key: 'priority',
    label: 'Priority',
    help: 'Urgent, high, medium, low or none.',
  },
  { key: 'assignee', label: 'Assignee', headers: ['Owner', 'Assigned to'] },
  { key: 'start', label: 'Start date', kind: 'day' },
  { key: 'due', label: 'Due date', kind: 'day', headers: ['Due', 'Deadline'] },
  {
    key: 'finished',
    label: 'Finished on',
    kind: 'day',
    headers: ['Completed at', 'Completed on', 'Completion date', 'Closed at', 'Done on'],
    help: 'Without it, a finished task counts in no week.',
  },
  {
    key: 'hours',
    label: 'Estimated hours',
    kind: 'number',
    headers: ['Estimate', 'Hours'],
    check: (value: number) => (value < 0 ? 'An estimate can’t be below zero.' : undefined),
  },
  { key: 'labels', label: 'Labels', headers: ['Tags'] },
  { key: 'description', label: 'Description', headers: ['Notes'] },
] as const satisfies TableField[]

/** Tasks from a table in a file. Nobody is told of them, and no rule acts. */
export default function ImportTasksDialog({ onClose }: { onClose: () => void }) {
  const { sections, addTasks } = useProject()
  const { labels } = useWorkstepApp()
  const people = useTeam()
  const sectionOf = (name = '') =>
    sections.find((section) => nameKey(section.name) === nameKey(name))
  const labelOf = (text: string) => labels.find(({ name }) => nameKey(name) === nameKey(text))
  const personOf = (text = '') =>
    people.find(({ name, email }) => [nameKey(name), nameKey(email)].includes(nameKey(text)))
  return (
    <TableImportDialog
      title="Import tasks"
      noun="task"
      fields={fields}
      plan={(records) => {
        const unknown = (
          key: 'assignee' | 'section' | 'labels' | 'status' | 'priority',
          isKnown: (text: string) => unknown,
        ) => {
          const named = records.flatMap(({ values }) =>
            key === 'labels' ? readTags(values.labels ?? '') : values[key] || [],
          )
          return [...new Set(named.filter((text) => !isKnown(text)))]
        }
        const leftOut = [
          ['Not in the workspace, and so left out as assignees', unknown('assignee', personOf)],
          ['Unknown sections, whose tasks will stand without one', unknown('section', sectionOf)],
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
        const tasks = records.map(({ values }): NewTask => {
          const status = statusNamed(values.status) ?? (values.finished ? 'done' : 'todo')
          return {
            title: values.title,
            section_id: sectionOf(values.section)?.id ?? null,
            status,
            // The middle of the day is on it in most zones.
            completed_at:
              status === 'done' && values.finished ? `${values.finished}T12:00:00Z` : null,
            priority: priorityNamed(values.priority) ?? 'none',
            assignee_id: personOf(values.assignee)?.userId ?? null,
            start_date: values.start ?? null,
            due_date: values.due ?? null,
            estimated_hours: values.hours ?? null,
            label_ids: readTags(values.labels ?? '').flatMap((name) => labelOf(name)?.id ?? []),
            description: values.description || null,
          }
        })
        addTasks(tasks, true)
        toast.success(`${counted(tasks.length, 'task')} imported`)
      }}
      onClose={onClose}
    />
  )
}
