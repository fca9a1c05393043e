import { createContext, type ReactNode, useEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate, useSearchParams } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { toast } from '#core/ui/toast.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Workspace } from '#core/workspaces/workspaces.ts'
import { reaches } from '#core/workspaces/workspaces.ts'
import { labelRecords, type WorkstepLabel } from '../records/lists.ts'
import { useWorkstepProjects, type WorkstepProject } from '../records/projects.ts'

/** A dialog that any view can open. */
export type Asked =
  | { kind: 'task'; projectId?: string; sectionId?: string | null; day?: string }
  | { kind: 'project' }
  | { kind: 'settings'; project: WorkstepProject }
  | { kind: 'archive' }
  | { kind: 'ai' }

interface OpenTask {
  id: string
  projectId: string
}

interface WorkstepApp extends ReturnType<typeof useWorkstepProjects> {
  workspaceId: string
  userId: string
  canEdit: boolean
  canManage: boolean
  labels: readonly WorkstepLabel[]
  /** The project whose view is in front. */
  selectedProjectId: string | undefined
  selectedProject: WorkstepProject | undefined
  currentView: string
  openProject: (id: string, view?: string) => void
  /** The task that lies open beside the view. */
  task: OpenTask | undefined
  openTask: (task: OpenTask | undefined) => void
  asked: Asked | undefined
  ask: (asked: Asked | undefined) => void
}

const WorkstepAppContext = createContext<WorkstepApp | undefined>(undefined)

export const useWorkstepApp = (): WorkstepApp =>
  useRequired(WorkstepAppContext, 'useWorkstepApp must be used within Workstep')

interface WorkstepAppProviderProps {
  workspace: Workspace
  userId: string
  children: ReactNode
}

/** What all screens share: the projects, the open one, and the task and dialog in front of it. */
export function WorkstepAppProvider({ workspace, userId, children }: WorkstepAppProviderProps) {
  const list = useWorkstepProjects(workspace.id)
  const labels = labelRecords.useList(workspace.id).rows
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const [task, openTask] = useState<OpenTask>()
  const [asked, ask] = useState<Asked>()
  useLinkedTask(openTask)

  const [, selectedProjectId, currentView = 'list'] =
    /^\/workstep\/project\/([^/]+)(?:\/([^/]+))?/.exec(pathname) ?? []
  const { query, all } = list
  const value = useMemo(
    (): WorkstepApp => ({
      query,
      all,
      projects: all.filter(({ status }) => status === 'active'),
      archived: all.filter(({ status }) => status === 'archived'),
      workspaceId: workspace.id,
      userId,
      canEdit: reaches(workspace.role, 'editor'),
      canManage: reaches(workspace.role, 'admin'),
      labels,
      selectedProjectId,
      selectedProject: all.find(({ id }) => id === selectedProjectId),
      currentView,
      openProject: (id, view) => void navigate(`/workstep/project/${id}${view ? `/${view}` : ''}`),
      task,
      openTask,
      asked,
      ask,
    }),
    [query, all, workspace, userId, labels, selectedProjectId, currentView, navigate, task, asked],
  )
  return <WorkstepAppContext value={value}>{children}</WorkstepAppContext>
}

/** A link to a task opens it once; after that the address belongs to the view. */
function useLinkedTask(openTask: (task: OpenTask) => void) {
  const [search, setSearch] = useSearchParams()
  const linked = search.get('task')
  useEffect(() => {
    if (!linked) return
    callDatabase('workstep_task_project', { p_task_id: linked })
      .then((projectId) => {
        if (projectId) openTask({ id: linked, projectId })
        else toast.error('This task is no longer there, or it isn’t shared with you.')
      })
      .catch(() => toast.error('The task could not be opened.'))
    setSearch(
      (params) => {
        params.delete('task')
        return params
      },
      { replace: true },
    )
  }, [linked, openTask, setSearch])
}
