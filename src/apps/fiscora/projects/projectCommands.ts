import { Check, CirclePause, CirclePlay, CircleX, Pencil } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import type { Icon } from '#core/ui/icon.ts'
import { type ProjectStatus, projectSteps } from '#lib/projects/projectStatus.ts'
import { type FinanceProject, updateProject } from './projects.ts'

const moves: Record<ProjectStatus, { label: string; icon: Icon }> = {
  active: { label: 'Resume', icon: CirclePlay },
  on_hold: { label: 'Put on hold', icon: CirclePause },
  completed: { label: 'Complete', icon: Check },
  cancelled: { label: 'Cancel project', icon: CircleX },
}

/** Editing, and the statuses that are open to a project from where it stands. */
export const projectCommands = (project: FinanceProject, edit: () => void): Command[] => [
  { id: `project.edit.${project.id}`, label: 'Edit', icon: Pencil, run: edit },
  ...(projectSteps[project.status as ProjectStatus] ?? []).map((status) => ({
    id: `project.${status}.${project.id}`,
    ...moves[status],
    run: () => updateProject({ id: project.id, status }),
  })),
]
