import { createContext, type ReactNode, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Workspace } from '#core/workspaces/workspaces.ts'
import { reaches } from '#core/workspaces/workspaces.ts'
import { labelRecords, type WorkstepLabel } from '../records/lists.ts'
import { useWorkstepProjects, type WorkstepProject } from '../records/projects.ts'
import { useLinkedProject, useLinkedTask } from './links.ts'

/** A dialog that any view can open. */
export type Asked =
  | { kind: 'task'; projectId?: string; sectionId?: string | null; day?: string }
  | { kind: 'project' }
  | { kind: 'settings'; project: WorkstepProject }
  | { kind: 'archive' }
  | { kind: 'ai' }

export interface OpenTask {
  id: string
  projectId: string
}

interface WorkstepApp extends ReturnType<typeof useWorkstepProjects> {
  workspaceId: string
  userId: string
  /** Where the days and weeks of shared figures begin. What somebody plans for themselves follows their own clock. */
  zone: string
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
  const [task, setTask] = useState<OpenTask>()
  const [asked, ask] = useState<Asked>()
  useLinkedTask(workspace.id, setTask)

  const [, selectedProjectId, currentView = 'list'] =
    /^\/workstep\/project\/([^/]+)(?:\/([^/]+))?/.exec(pathname) ?? []
  const { query, all } = list
  useLinkedProject(workspace.id, query.data && selectedProjectId, all)
  const value = useMemo(
    (): WorkstepApp => ({
      query,
      all,
      projects: all.filter(({ status }) => status === 'active'),
      archived: all.filter(({ status }) => status === 'archived'),
      workspaceId: workspace.id,
      userId,
      zone: workspace.timezone,
      canEdit: reaches(workspace.role, 'editor'),
      canManage: reaches(workspace.role, 'admin'),
      labels,
      selectedProjectId,
      selectedProject: all.find(({ id }) => id === selectedProjectId),
      currentView,
      openProject: (id, view) => void navigate(`/workstep/project/${id}${view ? `/${view}` : ''}`),
      task,
      // A notice, or one's own task, may lead into another workspace. The link finds the way there.
      openTask: (next) =>
        next && query.data && !all.some(({ id }) => id === next.projectId)
          ? void navigate(`/workstep?task=${next.id}`)
          : setTask(next),
      asked,
      ask,
    }),
    [query, all, workspace, userId, labels, selectedProjectId, currentView, navigate, task, asked],
  )
  return <WorkstepAppContext value={value}>{children}</WorkstepAppContext>
}
