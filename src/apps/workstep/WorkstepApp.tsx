/*
 * Puts together the task app for the current workspace. `WorkstepApp` waits for a workspace and a
 * user and sets up the provider; `WorkstepShell` inside it reads the shared state, registers
 * commands and the task search, and fills the frame. Commands and search results do not change
 * data themselves: they call `ask`, `openTask` or another command, and `AppDialogs` and the task
 * panel stand beside the frame's views.
 */
import { Plus, Sparkles } from 'lucide-react'
import { Suspense, useEffect } from 'react'
import { useLocation } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { runOffered } from '#core/ui/runOffered.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { FloatingTimer } from './hours/FloatingTimer.tsx'
import { useInbox } from './inbox/useInbox.ts'
import { AppDialogs, NewTaskDialog } from './parts/AppDialogs.tsx'
import { OfflineBanner } from './parts/OfflineBanner.tsx'
import { PlaceKeys } from './parts/PlaceKeys.tsx'
import { useWorkstepApp, WorkstepAppProvider } from './parts/WorkstepAppProvider.tsx'
import { WorkstepMobileNav } from './parts/WorkstepMobileNav.tsx'
import { projectViews } from './project/projectViews.ts'
import { ProjectList } from './projects/ProjectList.tsx'
import { sendKeptTasks } from './records/useWorkstepTasks.ts'
import { views } from './views.ts'

/**
 * Tested against the path to choose the look of the "New task" button. The word must follow a
 * slash and end at a word boundary: a path ending in `/sprints` matches, `/sprintsboard` does not.
 */
const hasOwnButton = /\/(integrations|templates|sprints|milestones|automations)\b/

/**
 * Loaded apart from the shell, hence the `Suspense` around it and the `preload` below.
 */
const TaskPanel = lazyView(() => import('./task/TaskPanel.tsx'))
/**
 * The groups laid flat, for preloading only; the frame gets them grouped.
 */
const places = views.flatMap((group) => group.views)

/**
 * Only a description for the frame to show. No key is bound by this list, so a changed shortcut
 * has to be changed here as well.
 */
const keys = [
  { label: 'My tasks', keys: 'G then M' },
  { label: 'Inbox', keys: 'G then I' },
  { label: 'Activity', keys: 'G then A' },
  { label: 'Reports', keys: 'G then R' },
  { label: 'Integrations', keys: 'G then N' },
  { label: 'Next or previous card', keys: '↑ ↓', isHere: true },
  { label: 'Move a card', keys: '⌘↑ ⌘↓', isHere: true },
  { label: 'Mark several cards', keys: '⇧↑ ⇧↓', isHere: true },
  { label: 'Finish a card', keys: 'Space', isHere: true },
  { label: 'Open a card', keys: '↵', isHere: true },
  { label: 'Delete a card', keys: '⌫', isHere: true },
]

/** Projects and tasks of one workspace. */
export default function WorkstepApp() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  // The provider takes both as given, so nothing below has to deal with a missing workspace or
  // user.
  if (!currentWorkspace || !user) return null
  // The key makes React build everything anew when the workspace changes, so no state held below
  // passes from one workspace to the next.
  return (
    <WorkstepAppProvider key={currentWorkspace.id} workspace={currentWorkspace} userId={user.id}>
      <WorkstepShell />
    </WorkstepAppProvider>
  )
}

function WorkstepShell() {
  const { workspaceId, userId, canEdit, selectedProjectId, task, openTask, ask } = useWorkstepApp()
  const { unread } = useInbox()
  const { pathname } = useLocation()
  // Runs on mount and again for another user. The arrow hands its result to React as the effect's
  // cleanup, so `sendKeptTasks` must return nothing or a function.
  useEffect(() => sendKeptTasks(userId), [userId])
  useEffect(() => {
    // What is opened next comes while the reader still looks, and is there on the train, too.
    whenAnswered(() => {
      // The first project view goes first. Places without a screen, or whose screen cannot be
      // preloaded, are skipped.
      for (const { screen } of [projectViews[0]!, ...places]) screen?.preload?.()
      TaskPanel.preload()
      NewTaskDialog.preload()
    })
  }, [])
  useUndoKey()

  // One object for the command list, the button in the bar and the quick add of the mobile
  // navigation, so all three open the same dialog.
  const newTask: Command = {
    id: 'task.add',
    label: 'New task',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit,
    run: () => ask({ kind: 'task', projectId: selectedProjectId }),
  }
  useCommands([
    newTask,
    {
      id: 'project.add',
      label: 'New project',
      icon: Plus,
      available: canEdit,
      run: () => ask({ kind: 'project' }),
    },
    {
      id: 'tasks.ai',
      label: 'Ask AI about tasks',
      icon: Sparkles,
      shortcut: '⌘J',
      available: canEdit,
      run: () => ask({ kind: 'ai' }),
    },
    {
      id: 'tasks.keys',
      label: 'Keyboard shortcuts of tasks',
      shortcut: '⌘/',
      run: () => runOffered('shortcuts.show'),
    },
  ])
  useFinder({
    group: 'Tasks',
    // The database does the matching within this workspace; at most eight results are shown, in
    // the order in which they came. A failed call is not caught here and rejects to the finder.
    find: async (words) => {
      const found = await callDatabase('workstep_find_tasks', {
        p_workspace_id: workspaceId,
        p_words: words,
      })
      return found.slice(0, 8).map(({ id, title, project_id, project_name }) => ({
        id,
        label: title,
        detail: project_name,
        // The task's own project goes along, since a result may belong to another project than the
        // selected one.
        run: () => openTask({ id, projectId: project_id }),
      }))
    },
  })

  // The task panel is keyed by task id, so opening another task starts it afresh instead of
  // carrying over its local state.
  return (
    <>
      <AppFrame
        app="workstep"
        groups={views}
        badges={{ inbox: { count: unread } }}
        keys={keys}
        tree={<ProjectList />}
        buttons={
          <>
            <PlaceKeys />
            {canEdit && (
              <CommandButton
                command={newTask}
                // Other views have a main button of their own.
                variant={hasOwnButton.test(pathname) ? 'outline' : 'default'}
                size="sm"
                className="max-md:hidden"
              />
            )}
          </>
        }
        bottomBar={<WorkstepMobileNav unreadCount={unread} onQuickAdd={newTask.run} />}
        aside={
          task && (
            <Suspense>
              <TaskPanel key={task.id} {...task} />
            </Suspense>
          )
        }
      />
      <OfflineBanner />
      <FloatingTimer />
      <AppDialogs />
    </>
  )
}
