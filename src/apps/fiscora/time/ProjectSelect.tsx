import { Combobox } from '#core/ui/Combobox.tsx'
import { useProjects } from '../projects/projects.ts'
import { useOwnProjects } from './usualRates.ts'

interface ProjectSelectProps {
  value: string | null
  onValueChange: (projectId: string) => void
  className?: string
  id?: string
}

/** The projects on which the user may log time, and the one that is chosen already. */
export function ProjectSelect({ value, onValueChange, ...props }: ProjectSelectProps) {
  const { projects } = useProjects()
  const own = useOwnProjects()
  const chosen = projects.find(({ id }) => id === value)
  const offered = chosen && !own.includes(chosen) ? [...own, chosen] : own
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
