import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type ProjectStatus, projectStatusLabels } from '#lib/projects/projectStatus.ts'

const tones: Record<ProjectStatus, Tone> = {
  active: 'primary',
  on_hold: 'warning',
  completed: 'success',
  cancelled: 'neutral',
}

export const ProjectStatusBadge = ({ status }: { status: string }) => (
  <StatusBadge tone={tones[status as ProjectStatus]}>
    {projectStatusLabels[status as ProjectStatus] ?? status}
  </StatusBadge>
)
