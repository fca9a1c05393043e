import { useQuery } from '@tanstack/react-query'
import { History } from 'lucide-react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { fieldLabel, formatChangeValue } from '#lib/tasks/changeTexts.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { useProject } from '../project/projectTasks.ts'

const historyOf = ({ id, updated_at }: WorkstepTask) =>
  tableQuery<Row<'workstep_task_history'>[]>({
    key: ['workstep-history', id, updated_at],
    tables: ['workstep_task_history'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('workstep_task_history')
          .select()
          .eq('task_id', id)
          .order('changed_at', { ascending: false })
          .order('id')
          .limit(50)
          .abortSignal(signal),
      ) ?? [],
  })

/** Who changed what in a task, the latest first. */
export function TaskHistory({ task }: { task: WorkstepTask }) {
  const { sections } = useProject()
  const query = useQuery({ ...historyOf(task), placeholderData: (before) => before })
  const entries = query.data ?? []
  const nameOf = usePeople(
    entries.flatMap(({ changed_by, field, old_value, new_value }) =>
      field === 'assignee_id' ? [changed_by, old_value, new_value] : [changed_by],
    ),
  )
  const nameIn = (field: string, id: string) =>
    field === 'assignee_id'
      ? nameOf(id).name
      : (sections.find((section) => section.id === id)?.name ?? 'a section that is gone')
  return (
    <QueryView
      query={query}
      failure="The history could not be loaded."
      empty={<EmptyHint icon={History} title="No changes yet" hint="Each one will stand here." />}
    >
      {(found) => (
        <ol className="flex flex-col gap-2.5">
          {found.map(({ id, field, old_value, new_value, changed_by, changed_at }) => {
            const { absolute, relative } = formatEventTime(changed_at, new Date())
            return (
              <li key={id} className="text-xs leading-5">
                <span className="font-medium">{fieldLabel(field)}</span>{' '}
                {field !== 'description' && (
                  <>
                    <span className="text-muted-foreground line-through">
                      {formatChangeValue(field, old_value, nameIn)}
                    </span>{' '}
                    →{' '}
                  </>
                )}
                <span>{formatChangeValue(field, new_value, nameIn)}</span>
                <span className="block text-muted-foreground">
                  {changed_by ? nameOf(changed_by).name : 'A rule'} ·{' '}
                  <time dateTime={changed_at} title={absolute}>
                    {relative}
                  </time>
                </span>
              </li>
            )
          })}
        </ol>
      )}
    </QueryView>
  )
}
