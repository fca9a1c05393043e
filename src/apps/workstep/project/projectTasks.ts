import { createContext } from 'react'
import type { Person } from '#core/talk/usePeople.ts'
import { useRequired } from '#core/ui/useRequired.ts'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import type { WorkstepProject } from '../records/projects.ts'
import type { ProjectTasks } from '../records/useWorkstepTasks.ts'
import type { ViewSettings } from './viewSettings.ts'

export interface OpenProject extends ProjectTasks {
  project: WorkstepProject | undefined
  /** Top-level tasks that the filters let through, in the chosen order. */
  shown: readonly WorkstepTask[]
  settings: ViewSettings
  /** False while a sort says which tasks stand where. */
  isPlaced: boolean
  personOf: (id: string | null | undefined) => Person | undefined
}

export const ProjectContext = createContext<OpenProject | undefined>(undefined)

/** The project whose view or task is open. */
export const useProject = (): OpenProject =>
  useRequired(ProjectContext, 'useProject must be used within a project')
