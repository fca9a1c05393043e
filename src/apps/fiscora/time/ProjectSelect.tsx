import { Combobox } from '#core/ui/Combobox.tsx'
import { useProjects } from '../projects/projects.ts'

interface ProjectSelectProps {
  value: string | null
  onValueChange: (projectId: string) => void
  className?: string
  id?: string
}

/** The active projects, and the one that is chosen already. */
export function ProjectSelect({ value, onValueChange, ...props }: ProjectSelectProps) {
  const { projects } = useProjects()
  const offered = projects.filter(({ id, status }) => status === 'active' || id === value)
  return (
    <Combobox
      {...props}
      aria-label="Project"
      placeholder="Project"
      value={value}
      options={offered.map(({ id, name, contact_name }) => ({
        value: id,
        text: name,
        keywords: contact_name ?? '',
        detail: contact_name,
      }))}
      onValueChange={onValueChange}
    />
  )
}
