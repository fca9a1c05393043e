/*
 * Shows one project: a header with its views, search and filters, and below it the chosen view.
 * The address decides which project and view are open, while the filter settings are stored for
 * each project and the search text lives only as long as the screen. Tasks pass through the
 * settings and the search into one shown list, which goes to the views, the dialogs and the export
 * by way of the project's context. The code of the views and of the import dialog loads
 * separately, so each stands within a Suspense.
 */
import { Archive, Download, Ellipsis, Settings2, Upload } from 'lucide-react'
import { Suspense, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { usePresence } from '#core/talk/presence.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readObject } from '#lib/read.ts'
import { ProjectPresenceAvatars } from '../parts/ProjectPresenceAvatars.tsx'
import { TaskListSkeleton } from '../parts/TaskListSkeleton.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { restoreProject } from '../records/projects.ts'
import { exportTasks } from './exportTasks.ts'
import { ProjectContext } from './projectTasks.ts'
import { inBar, projectViews } from './projectViews.ts'
import { SavedViews } from './SavedViews.tsx'
import { useOpenProject } from './useOpenProject.ts'
import { ViewOptions, wideOnly } from './ViewOptions.tsx'
import { readViewSettings, shownTasks, storedView } from './viewSettings.ts'

/**
 * One object for all renders. A literal in the call would be a new one each time.
 */
const nothing = {}
const ImportTasksDialog = lazyView(() => import('./ImportTasksDialog.tsx'))

export default function ProjectScreen() {
  // The detail may name a view after the project: "abc/board" gives "abc". An empty detail gives
  // an empty string, and then nothing is drawn.
  const [projectId = ''] = useFrame().detail.split('/')
  // The key makes React start afresh when the project changes. Without it the search text and an
  // open import dialog would carry over from one project to the next.
  return projectId ? <OpenProjectScreen key={projectId} projectId={projectId} /> : null
}

/** One project, in the view that was chosen for it. */
function OpenProjectScreen({ projectId }: { projectId: string }) {
  const {
    currentView,
    openProject,
    labels,
    ask,
    userId,
    canEdit,
    query: projects,
  } = useWorkstepApp()
  // Holds the tasks, sections and changes of this project, as well as the query that loads them.
  // Much of it is passed on unchanged through the context below.
  const open = useOpenProject(projectId)
  const { project } = open
  // An address with an unknown view falls back to the first one instead of failing.
  const view = projectViews.find(({ key }) => key === currentView) ?? projectViews[0]!
  // The key holds the project's id but no view, so all views of a project share their filters,
  // order and grouping.
  const [stored, setStored] = useStoredValue(`workstep-view-${projectId}`, readObject)
  // Keeps the same settings object until the stored value changes. Otherwise the list of shown
  // tasks would be worked out again on every render.
  const settings = useMemo(() => readViewSettings(stored as never), [stored])
  const [search, setSearch] = useState('')
  // Lags behind the field while React is busy, so typing stays quick even when filtering a long
  // list takes time.
  const wanted = useDeferredValue(search)
  const [isImporting, setImporting] = useState(false)
  const { people } = usePresence('workstep-presence-', projectId, nothing)

  const shown = useMemo(
    () => shownTasks(open.tasks, settings, wanted, labels, open.sections),
    [open.tasks, settings, wanted, labels, open.sections],
  )
  // Takes the place of the project's own addTasks for everything inside the context. It adds the
  // tasks first and then puts just those through the present filter. If three were added and two
  // pass, the reader is told that something is hidden. It uses the search text as typed, not the
  // deferred one, which may be a step behind.
  const addTasks: typeof open.addTasks = (wantedTasks, isImport) => {
    const added = open.addTasks(wantedTasks, isImport)
    // Or it would be typed again.
    if (shownTasks(added, settings, search, labels, open.sections).length < added.length) {
      toast.info(added.length === 1 ? `Added "${added[0]!.title}"` : 'The tasks were added', {
        description: 'The filter doesn’t show everything that is new.',
      })
    }
    // Callers get the same result as from the function it replaces.
    return added
  }
  // The order counts: addTasks has to come after the spread, or the project's own would win. Tasks
  // count as placed only under the manual order, since any other sort decides their positions
  // itself.
  const value = { ...open, addTasks, shown, settings, isPlaced: settings.sort === 'manual' }
  // Expects complete settings and not just the changed part, because the stored value is replaced
  // as a whole.
  const change = (next: typeof settings) => setStored(storedView(next))
  // A plain yes or no, so that the effect below runs when the first data arrives and not again
  // with each later refresh.
  const isRead = open.query.data !== undefined
  useEffect(() => {
    // Also for the train, where no view could be loaded any more. The tasks themselves come first.
    if (isRead) {
      // Puts off loading the other views until requests are answered, so they don't compete with
      // the project's data.
      whenAnswered(() => {
        for (const { screen } of projectViews) screen.preload()
      })
    }
  }, [isRead])
  // Needs its capital letter: JSX would take a lower-case name for an HTML element.
  const Screen = view.screen
  // The bar shows the views before this cut, and the menu "More" holds the rest. If the open view
  // is among the rest, the menu's button shows its icon and name instead of "More".
  const more = projectViews.slice(inBar)

  // Waits for the list of projects. Before that a missing project may just not have loaded yet,
  // and the message would flash up on every first visit.
  if (projects.data && !project) {
    return (
      <p className="p-6 text-muted-foreground">
        This project is no longer there, or it isn’t shared with you.
      </p>
    )
  }
  return (
    <ProjectContext value={value}>
      <OwnTitle>
        {project && <IconDisplay icon={project.icon} className="mr-1.5 inline-grid align-middle" />}
        {project?.name}
      </OwnTitle>
      <div className="flex h-full min-h-0 flex-1 flex-col">
        <header className="@container flex shrink-0 flex-wrap items-center gap-x-1 gap-y-2 border-b px-6 py-2">
          <nav
            aria-label="Views of the project"
            className="flex min-w-0 flex-wrap items-center gap-0.5"
          >
            {projectViews.slice(0, inBar).map(({ key, label, icon: Icon, screen }) => (
              <Button
                key={key}
                size="sm"
                variant="ghost"
                title={label}
                aria-current={view.key === key ? 'page' : undefined}
                onPointerEnter={screen.preload}
                onClick={() => openProject(projectId, key)}
                className={cn(
                  'text-muted-foreground @max-[32rem]:px-1.5',
                  view.key === key && 'bg-accent font-medium text-foreground',
                )}
              >
                <Icon aria-hidden />
                {/* Beside an open task there is room for the icons only. */}
                <span className={view.key === key ? wideOnly : '@max-[52rem]:sr-only'}>
                  {label}
                </span>
              </Button>
            ))}
            <DropdownMenu
              trigger={
                <Button
                  size="sm"
                  variant="ghost"
                  className={cn(
                    'text-muted-foreground @max-[32rem]:px-1.5',
                    more.includes(view) && 'bg-accent font-medium text-foreground',
                  )}
                >
                  {more.includes(view) ? (
                    <>
                      <view.icon aria-hidden />
                      <span className={wideOnly}>{view.label}</span>
                    </>
                  ) : (
                    'More'
                  )}
                </Button>
              }
            >
              {more.map(({ key, label, icon }) => (
                <MenuItem key={key} icon={icon} onClick={() => openProject(projectId, key)}>
                  {label}
                </MenuItem>
              ))}
            </DropdownMenu>
          </nav>
          <div className="ml-auto flex items-center gap-1">
            <ProjectPresenceAvatars users={people.filter((each) => each.userId !== userId)} />
            <SyncChip lists={open.sync} />
            {canEdit && project && (
              <DropdownMenu
                align="end"
                trigger={
                  <IconButton icon={Ellipsis} size="icon-sm" label="More for this project" />
                }
              >
                <MenuItem icon={Settings2} onClick={() => ask({ kind: 'settings', project })}>
                  Project settings
                </MenuItem>
                <MenuItem icon={Upload} onClick={() => setImporting(true)}>
                  Import tasks
                </MenuItem>
                <MenuItem icon={Download} onClick={() => void exportTasks(value, labels)}>
                  Save tasks as a file
                </MenuItem>
              </DropdownMenu>
            )}
          </div>
          {view.isFiltered && (
            <div className="flex w-full flex-wrap items-center gap-2">
              <SearchField
                label="Search tasks"
                value={search}
                onValueChange={setSearch}
                className="w-48 @max-[32rem]:w-0 @max-[32rem]:flex-1"
              />
              <ViewOptions settings={settings} onChange={change} view={view.key} />
              <SavedViews
                projectId={projectId}
                viewType={view.key}
                settings={settings}
                onSelect={(kind, next) => {
                  // A saved view brings both its settings and its kind of view. The settings are
                  // stored for the project first, then the address changes to that kind. The
                  // project stays the same, so the screen isn't built anew and the search text
                  // remains.
                  change(next)
                  openProject(projectId, kind)
                }}
              />
              {shown.length < open.tasks.length && (
                <span aria-live="polite" className="text-muted-foreground text-xs tabular-nums">
                  {writeFigure(shown.length)} of {writeFigure(open.tasks.length)}
                </span>
              )}
            </div>
          )}
        </header>
        {project?.status === 'archived' && (
          <Notice
            className="mx-4 mt-3"
            title="This project is in the archive"
            actions={
              canEdit && (
                <Button size="sm" variant="outline" onClick={() => restoreProject(project)}>
                  <Archive aria-hidden /> Bring back
                </Button>
              )
            }
          >
            Its tasks can be read, and remind nobody.
          </Notice>
        )}
        <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 py-3">
          <QueryView
            query={open.query}
            isEmpty={() => false}
            loading={<TaskListSkeleton />}
            failure="The tasks could not be loaded."
          >
            {() => (
              <Suspense fallback={<TaskListSkeleton />}>
                <Screen key={view.key} />
              </Suspense>
            )}
          </QueryView>
        </div>
      </div>
      {isImporting && (
        <Suspense>
          <ImportTasksDialog onClose={() => setImporting(false)} />
        </Suspense>
      )}
    </ProjectContext>
  )
}
