/*
 * Shows one task in a side pane, from its title and facts down to the tabs for comments, hours and
 * history. TaskPanel looks the task up in its project and chooses what fills the pane: the task, a
 * page saying that it was deleted, or a line saying that it is gone. For a task it puts the
 * project into ProjectContext, where OpenTask and parts such as TaskHours find it through
 * useProject. Title, completion and deletion go through the functions of that project, and the
 * task comes down again as a prop.
 */
import { CopyPlus, Eye, EyeOff, Link2, Play, Square, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { DeletedNotice } from '#core/live/DeletedNotice.tsx'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { storableText } from '#lib/text.ts'
import { startTimer, stopTimer, useTimer } from '../hours/timeEntries.ts'
import { CompletionMark } from '../parts/TaskBits.tsx'
import { TaskListSkeleton } from '../parts/TaskListSkeleton.tsx'
import { copyTaskLink } from '../parts/TaskMenu.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { ProjectContext, useProject } from '../project/projectTasks.ts'
import { useOpenProject } from '../project/useOpenProject.ts'
import { Attachments } from './Attachments.tsx'
import { CustomFieldEditor } from './CustomFieldEditor.tsx'
import { Dependencies } from './Dependencies.tsx'
import { Description } from './Description.tsx'
import { Subtasks } from './Subtasks.tsx'
import { TaskFacts } from './TaskFacts.tsx'
import { TaskHistory } from './TaskHistory.tsx'
import { TaskHours } from './TaskHours.tsx'
import { TaskTalk } from './TaskTalk.tsx'
import { toggleWatch, useTaskWatchers } from './watchers.ts'

interface TaskPanelProps {
  id: string
  projectId: string
}

/** The task that lies open beside the view: everything about it, and everything that can be done with it. */
export default function TaskPanel({ id, projectId }: TaskPanelProps) {
  const project = useOpenProject(projectId)
  const { openTask } = useWorkstepApp()
  // Both lookups run on each render, so a task that a colleague deletes or restores moves the pane
  // from one state to the other by itself.
  const listed = project.taskOf(id)
  const deleted = project.deletedTask(id)
  // Putting back is an ordinary update that clears deleted_at. The notice above an open task and
  // the page for a deleted one share it.
  const putBack = () => project.updateTask(id, { deleted_at: null })
  // Tells two cases apart. A task that was already deleted when the panel mounted leaves this
  // false, and the page with "Put it back" appears. One that is deleted later finds it true, and
  // OpenTask stays with a notice on top. It is a ref because setting it needs no further render.
  const wasOpen = useRef(false)
  if (listed) wasOpen.current = true
  // Somebody may be writing in it while a colleague deletes it: their words stay, and come back with the task.
  const task = listed ?? (wasOpen.current ? deleted : undefined)
  // A listed and a deleted task are drawn by the same element in the same place, so React keeps
  // the state of OpenTask, such as the chosen tab, when one turns into the other. Separate
  // branches for the two would lose it.
  if (task) {
    return (
      <ProjectContext value={project}>
        <OpenTask task={task} onPutBack={listed ? undefined : putBack} />
      </ProjectContext>
    )
  }
  // Reached while the project loads, when loading fails, and when it has loaded without a task to
  // show. isEmpty is fixed to false because a project with no tasks must still get to the function
  // below, which says what became of this one.
  return (
    <SidePane label="Task" head={<span className="flex-1" />} onClose={() => openTask(undefined)}>
      <QueryView
        query={project.query}
        isEmpty={() => false}
        loading={<TaskListSkeleton />}
        failure="The task could not be loaded."
      >
        {() =>
          deleted ? (
            <EmptyState
              icon={Trash2}
              title="This task was deleted"
              description="It is kept for a day, with all that belongs to it."
              actionLabel={project.canEdit ? 'Put it back' : undefined}
              onAction={putBack}
            />
          ) : (
            <p className="text-muted-foreground">This task is no longer there.</p>
          )
        }
      </QueryView>
    </SidePane>
  )
}

type Tab = 'talk' | 'hours' | 'history'

interface OpenTaskProps {
  task: WorkstepTask
  /** For one that was deleted while it lay open. */
  onPutBack?: () => void
}

/**
 * Draws the whole pane for a task, live or deleted. A given onPutBack is what marks it as deleted:
 * the notice then shows to everybody, but its button only to those who may edit. It has to stand
 * inside ProjectContext, since it takes the project from useProject and not from its props.
 */
function OpenTask({ task, onPutBack }: OpenTaskProps) {
  const { id, title, parent_task_id } = task
  const { userId, openTask, selectedProjectId } = useWorkstepApp()
  const open = useProject()
  const { projectId, project, canEdit, taskOf, toggleComplete, updateTask } = open
  const [tab, setTab] = useState<Tab>('talk')
  const { isWatching } = useTaskWatchers(id, userId)
  // The timer belongs to the user and may be running on another task, so the foot compares its
  // task_id with this one. On a match there is a stop button; with a timer elsewhere the start
  // button is shown but disabled; with none it can be pressed.
  const timer = useTimer(userId)
  // A parent that taskOf does not find only leaves out the link in the head. Subtasks and the
  // duplicate button go by parent_task_id itself, so a subtask does not get them even then.
  const parent = taskOf(parent_task_id ?? undefined)
  const draft = useDraft(title, (text, seen) => {
    // The title the draft reports as seen goes along as the earlier value. When there is none,
    // updateTask gets undefined and not an object with an undefined title.
    const before = seen === undefined ? undefined : { title: seen }
    // Trimmed before the check, so "  Pack boxes " is saved as "Pack boxes", and a title of
    // nothing but spaces is not saved at all.
    const next = storableText(text).trim()
    if (next) updateTask(id, { title: next }, before)
  })
  const close = () => openTask(undefined)
  // Stopping has three outcomes: done, which needs no word here; "too_long", which is an answer
  // and not an error, and sends the user to where the true length can be given; and a thrown
  // error, which is shown as a failure.
  const stopHere = async () => {
    try {
      // The await has to stay inside the try, or a rejected promise would slip past the catch.
      if ((await stopTimer()) !== 'too_long') return
      toast.info('This timer ran for more than a day', {
        description: 'Stop it in the corner of the window, and say how long it really was.',
      })
    } catch (error) {
      toast.error('Failed to save time entry', { description: (error as Error).message })
    }
  }
  return (
    <SidePane
      label={title}
      onClose={close}
      head={
        <>
          <span className="min-w-0 flex-1 truncate text-muted-foreground text-xs">
            {project && (
              <IconDisplay
                icon={project.icon}
                size="xs"
                className="mr-1 inline-grid align-middle"
              />
            )}
            {project?.name}
            {parent && (
              <>
                {' › '}
                <button
                  type="button"
                  className="hover:underline"
                  onClick={() => openTask({ id: parent.id, projectId })}
                >
                  {parent.title}
                </button>
              </>
            )}
          </span>
          {/* The project's own view says it in its bar. */}
          {selectedProjectId !== projectId && <SyncChip lists={open.sync} />}
          <IconButton
            icon={isWatching ? EyeOff : Eye}
            size="icon-sm"
            label={isWatching ? 'Stop watching' : 'Watch'}
            aria-pressed={isWatching}
            onClick={() => toggleWatch(id, userId, isWatching)}
          />
          <IconButton
            icon={Link2}
            size="icon-sm"
            label="Copy link"
            onClick={() => copyTaskLink(id)}
          />
        </>
      }
      foot={
        canEdit && (
          <>
            {timer?.task_id === id ? (
              <IconButton icon={Square} size="icon-sm" label="Stop timer" onClick={stopHere} />
            ) : (
              <IconButton
                icon={Play}
                size="icon-sm"
                label={timer ? 'Stop the current timer first' : 'Start timer'}
                disabled={Boolean(timer)}
                onClick={() => startTimer(id)}
              />
            )}
            {!parent_task_id && (
              <IconButton
                icon={CopyPlus}
                size="icon-sm"
                label="Duplicate"
                onClick={async () =>
                  openTask({ id: (await open.duplicateTask(task)).id, projectId })
                }
              />
            )}
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label="Delete"
              className="ml-auto text-destructive"
              onClick={() => {
                // Closed first, so that the pane is on its way out before the task leaves the
                // list. In the other order wasOpen would keep the task on screen with the notice
                // for a deleted one.
                close()
                open.deleteTasks([id])
              }}
            />
          </>
        )
      }
    >
      {onPutBack && (
        <DeletedNotice noun="task" keptFor="a day" onPutBack={canEdit ? onPutBack : undefined} />
      )}
      <div className="flex items-start gap-1.5">
        <span className="mt-0.5">
          <CompletionMark
            task={task}
            onToggle={canEdit ? () => toggleComplete(id) : undefined}
            className="size-5"
          />
        </span>
        <textarea
          {...draft}
          rows={1}
          aria-label="Title"
          readOnly={!canEdit}
          maxLength={1000}
          onKeyDown={(event) => {
            // While text is being composed, as with Japanese input, Enter accepts the suggestion
            // and must not end the editing.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            // Enter would otherwise put a line break into the title, as this is a textarea. It
            // leaves the field instead.
            event.preventDefault()
            event.currentTarget.blur()
          }}
          className="field-sizing-content min-w-0 flex-1 resize-none rounded-sm bg-transparent font-semibold text-lg leading-7 outline-none focus-visible:ring-2 focus-visible:ring-ring"
        />
      </div>
      <TaskFacts task={task} />
      <CustomFieldEditor task={task} />
      <Description task={task} />
      {!parent_task_id && <Subtasks task={task} />}
      <Dependencies task={task} />
      <Attachments taskId={id} />
      <Tabs
        label="More about the task"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'talk', label: 'Comments' },
          { value: 'hours', label: 'Hours' },
          { value: 'history', label: 'History' },
        ]}
      >
        <TabPanel value="talk" className="pt-4">
          <TaskTalk taskId={id} />
        </TabPanel>
        <TabPanel value="hours" className="pt-4">
          <TaskHours task={task} />
        </TabPanel>
        <TabPanel value="history" className="pt-4">
          <TaskHistory taskId={id} />
        </TabPanel>
      </Tabs>
    </SidePane>
  )
}
