import { Ellipsis, Pencil, Play, Plus, RotateCcw, SquareCheck, Timer, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { counted } from '#lib/text.ts'
import { AddToPlan } from '../parts/AddToPlan.tsx'
import { useConfetti } from '../parts/confetti.tsx'
import { PlannedTaskRow } from '../parts/PlannedTaskRow.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { sprintRecords, type WorkstepSprint } from '../records/lists.ts'
import { ActiveSprintCard } from './ActiveSprintCard.tsx'
import { SprintDialog } from './SprintDialog.tsx'

const sprintStatusConfig: Record<string, { label: string; tone: Tone } | undefined> = {
  planned: { label: 'Planned', tone: 'primary' },
  active: { label: 'Active', tone: 'success' },
  completed: { label: 'Completed', tone: 'neutral' },
}

/** Work in boxes of time, and how the one that runs goes on. */
export default function WorkstepSprintView() {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, tasks, updateTask, updateTasks } = useProject()
  const { rows: sprints, query } = sprintRecords.useList(projectId)
  useLiveRows('workstep-sprints-', ['workstep_sprints'], 'project_id', projectId)
  const [edited, setEdited] = useState<WorkstepSprint | 'new'>()
  const { fire } = useConfetti()
  const active = sprints.find(({ status }) => status === 'active')
  const tasksOf = (id: string) => tasks.filter(({ sprint_id }) => sprint_id === id)
  const free = tasks.filter(({ sprint_id, is_completed }) => !sprint_id && !is_completed)

  const complete = async (sprint: WorkstepSprint) => {
    const left = tasksOf(sprint.id).filter(({ is_completed }) => !is_completed)
    const next = sprints.findLast(({ status }) => status === 'planned')
    if (left.length > 0) {
      const isSure = await confirm({
        title: `Complete “${sprint.name}”?`,
        description: `${counted(left.length, 'task')} not done yet: ${next ? `they move to “${next.name}”.` : 'they leave the sprint.'}`,
        confirmLabel: 'Complete sprint',
      })
      if (!isSure) return
      updateTasks(
        left.map(({ id }) => id),
        `Moved ${counted(left.length, 'task')} on`,
        { sprint_id: next?.id ?? null },
      )
    } else fire()
    await sprintRecords.update({ id: sprint.id, status: 'completed' })
  }
  const remove = async ({ id, name }: WorkstepSprint) => {
    const isSure = await confirm({
      title: `Delete the sprint “${name}”?`,
      description: 'Its tasks stay in the project.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await sprintRecords.remove(id)
  }

  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-4">
      {canEdit && (
        <Button size="sm" className="self-end" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> Create sprint
        </Button>
      )}
      <QueryView
        query={query}
        failure="The sprints could not be loaded."
        empty={
          <EmptyState
            icon={Timer}
            title="No sprints yet"
            description="Take the tasks of the next weeks together, and see each day whether you get there."
            actionLabel={canEdit ? 'Create sprint' : undefined}
            onAction={() => setEdited('new')}
          />
        }
      >
        {() => (
          <>
            {active && <ActiveSprintCard sprint={active} tasks={tasksOf(active.id)} />}
            {sprints.map((sprint) => {
              const { id, name, status, start_date, end_date } = sprint
              const own = tasksOf(id)
              const config = sprintStatusConfig[status]
              const others = sprints.filter(
                (each) => each !== sprint && each.status !== 'completed',
              )
              return (
                <section key={id} aria-label={name} className="relative">
                  <Collapsible
                    defaultOpen={status !== 'completed'}
                    title={
                      <span className="flex min-w-0 items-center gap-2 pr-24">
                        <span className="truncate font-medium">{name}</span>
                        <Badge tone={config?.tone}>{config?.label ?? status}</Badge>
                        <span className="whitespace-nowrap font-normal text-muted-foreground text-xs">
                          {[start_date, end_date]
                            .flatMap((day) => day ?? [])
                            .map(shortDay)
                            .join(' – ')}
                          {own.length > 0 &&
                            ` · ${own.filter(({ is_completed }) => is_completed).length}/${own.length}`}
                        </span>
                      </span>
                    }
                  >
                    <div className="rounded-lg border bg-card">
                      {own.map((task) => (
                        <PlannedTaskRow
                          key={task.id}
                          task={task}
                          onClick={() => openTask({ id: task.id, projectId })}
                          removeLabel={`Take ${task.title} out of the sprint`}
                          {...(canEdit && {
                            others,
                            onAssign: (sprintId: string) =>
                              updateTask(task.id, { sprint_id: sprintId }),
                            onRemove: () => updateTask(task.id, { sprint_id: null }),
                          })}
                        />
                      ))}
                      {canEdit && status !== 'completed' ? (
                        <div className="p-1">
                          <AddToPlan
                            tasks={free}
                            onAdd={(taskId) => updateTask(taskId, { sprint_id: id })}
                          />
                        </div>
                      ) : (
                        own.length === 0 && (
                          <p className="px-3 py-2 text-muted-foreground text-xs">No tasks</p>
                        )
                      )}
                    </div>
                  </Collapsible>
                  {canEdit && (
                    <div className="absolute top-0 right-0 flex">
                      {status === 'planned' && !active && (
                        <Button
                          size="sm"
                          variant="outline"
                          onClick={() => sprintRecords.update({ id, status: 'active' })}
                        >
                          <Play aria-hidden /> Start
                        </Button>
                      )}
                      {status === 'active' && (
                        <Button size="sm" variant="outline" onClick={() => complete(sprint)}>
                          <SquareCheck aria-hidden /> Complete
                        </Button>
                      )}
                      <DropdownMenu
                        align="end"
                        trigger={
                          <IconButton
                            icon={Ellipsis}
                            size="icon-sm"
                            label={`Actions for ${name}`}
                          />
                        }
                      >
                        <MenuItem icon={Pencil} onClick={() => setEdited(sprint)}>
                          Edit
                        </MenuItem>
                        {status === 'completed' && (
                          <MenuItem
                            icon={RotateCcw}
                            onClick={() => void sprintRecords.update({ id, status: 'active' })}
                          >
                            Reopen
                          </MenuItem>
                        )}
                        <MenuSeparator />
                        <MenuItem icon={Trash2} destructive onClick={() => void remove(sprint)}>
                          Delete
                        </MenuItem>
                      </DropdownMenu>
                    </div>
                  )}
                </section>
              )
            })}
          </>
        )}
      </QueryView>
      {edited && (
        <SprintDialog
          sprint={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSave={(values) =>
            edited === 'new'
              ? sprintRecords.add({ ...values, project_id: projectId } as never)
              : sprintRecords.update({ id: edited.id, ...values })
          }
        />
      )}
    </div>
  )
}
