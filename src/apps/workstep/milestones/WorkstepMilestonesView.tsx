import { Ellipsis, Flag, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { localToday } from '#lib/day.ts'
import { share } from '#lib/tasks/share.ts'
import { AddToPlan } from '../parts/AddToPlan.tsx'
import { useConfetti } from '../parts/confetti.tsx'
import { PlannedTaskRow } from '../parts/PlannedTaskRow.tsx'
import { shortDay } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { milestoneRecords, type WorkstepMilestone } from '../records/lists.ts'
import { MilestoneDialog } from './MilestoneDialog.tsx'

const milestoneStatusConfig: Record<string, { label: string; tone: Tone }> = {
  upcoming: { label: 'Upcoming', tone: 'primary' },
  in_progress: { label: 'In Progress', tone: 'warning' },
  completed: { label: 'Completed', tone: 'success' },
  missed: { label: 'Missed', tone: 'destructive' },
}

/** The dated goals of a project, with the tasks that lead there. */
export default function WorkstepMilestonesView() {
  const { openTask } = useWorkstepApp()
  const { projectId, canEdit, tasks, updateTask } = useProject()
  const { rows: milestones, query } = milestoneRecords.useList(projectId)
  useLiveRows('workstep-milestones-', ['workstep_milestones'], 'project_id', projectId)
  const [edited, setEdited] = useState<WorkstepMilestone | 'new'>()
  const { fire } = useConfetti()
  const today = localToday()
  const free = tasks.filter(({ milestone_id }) => !milestone_id)

  const setStatus = async (id: string, status: string) => {
    const completed_at = status === 'completed' ? new Date().toISOString() : null
    await milestoneRecords.update({ id, status, completed_at })
    if (status === 'completed') fire()
  }
  const remove = async ({ id, name }: WorkstepMilestone) => {
    const isSure = await confirm({
      title: `Delete the milestone “${name}”?`,
      description: 'Its tasks stay in the project.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await milestoneRecords.remove(id)
  }
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-4">
      {canEdit && (
        <Button size="sm" className="self-end" onClick={() => setEdited('new')}>
          <Plus aria-hidden /> Create milestone
        </Button>
      )}
      <QueryView
        query={query}
        failure="The milestones could not be loaded."
        empty={
          <EmptyState
            icon={Flag}
            title="No milestones yet"
            description="Name what has to be reached by when, and put the tasks there that lead to it."
            actionLabel={canEdit ? 'Create milestone' : undefined}
            onAction={() => setEdited('new')}
          />
        }
      >
        {() =>
          milestones.map((milestone) => {
            const { id, name, description, due_date, color, status } = milestone
            const own = tasks.filter(({ milestone_id }) => milestone_id === id)
            const done = own.filter(({ is_completed }) => is_completed).length
            const isLate = status !== 'completed' && due_date !== null && due_date < today
            const config = milestoneStatusConfig[status]
            return (
              <section
                key={id}
                aria-label={name}
                style={{ borderLeftColor: color }}
                className="rounded-lg border border-l-4 bg-card"
              >
                <header className="flex flex-wrap items-center gap-2 px-4 py-3">
                  <h3 className="min-w-0 truncate font-medium">{name}</h3>
                  <Badge tone={config?.tone}>{config?.label ?? status}</Badge>
                  {due_date && (
                    <span
                      className={cn(
                        'text-muted-foreground text-xs tabular-nums',
                        isLate && 'font-semibold text-destructive',
                      )}
                    >
                      {due_date === today ? 'Today' : shortDay(due_date)}
                    </span>
                  )}
                  {canEdit && (
                    <DropdownMenu
                      align="end"
                      trigger={
                        <IconButton
                          icon={Ellipsis}
                          size="icon-sm"
                          label={`Actions for ${name}`}
                          className="ml-auto"
                        />
                      }
                    >
                      <MenuItem icon={Pencil} onClick={() => setEdited(milestone)}>
                        Edit
                      </MenuItem>
                      <MenuSeparator />
                      <MenuChoice
                        label="Status"
                        value={status}
                        onValueChange={(next) => void setStatus(id, next)}
                        options={Object.entries(milestoneStatusConfig).map(
                          ([value, { label }]) => ({
                            value,
                            label,
                          }),
                        )}
                      />
                      <MenuSeparator />
                      <MenuItem icon={Trash2} destructive onClick={() => void remove(milestone)}>
                        Delete
                      </MenuItem>
                    </DropdownMenu>
                  )}
                  {description && (
                    <p className="w-full whitespace-pre-wrap text-muted-foreground">
                      {description}
                    </p>
                  )}
                  {own.length > 0 && (
                    <Progress
                      label={`${done} of ${own.length} tasks`}
                      value={share(done, own.length)}
                      valueText={`${share(done, own.length)}%`}
                      className="w-full"
                    />
                  )}
                </header>
                <div className="border-t">
                  {own.map((task) => (
                    <PlannedTaskRow
                      key={task.id}
                      task={task}
                      onClick={() => openTask({ id: task.id, projectId })}
                      removeLabel={`Unlink ${task.title}`}
                      onRemove={
                        canEdit ? () => updateTask(task.id, { milestone_id: null }) : undefined
                      }
                    />
                  ))}
                  {canEdit && (
                    <div className="p-1">
                      <AddToPlan
                        tasks={free}
                        onAdd={(taskId) => updateTask(taskId, { milestone_id: id })}
                      />
                    </div>
                  )}
                </div>
              </section>
            )
          })
        }
      </QueryView>
      {edited && (
        <MilestoneDialog
          milestone={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSave={(values) =>
            edited === 'new'
              ? milestoneRecords.add({
                  ...values,
                  project_id: projectId,
                  position: Math.max(-1, ...milestones.map(({ position }) => position)) + 1,
                } as never)
              : milestoneRecords.update({ id: edited.id, ...values })
          }
        />
      )}
    </div>
  )
}
