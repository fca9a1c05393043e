import { Select } from '#core/ui/Select.tsx'
import type { AccessRole } from '../access.ts'

interface LevelSelectProps<Role extends AccessRole> {
  label: string
  levels: readonly { role: Role; label: string }[]
  value: Role | undefined
  /** Without it the level is only shown. */
  onChange?: (role: Role | undefined) => void
  /** What having no level of one's own is called; without it a level has to be chosen. */
  none?: string
  className?: string
}

const unset = ''

export function LevelSelect<Role extends AccessRole>({
  label,
  levels,
  value,
  onChange,
  none,
  className = 'w-36',
}: LevelSelectProps<Role>) {
  const options = levels.map((level) => ({ value: level.role as string, label: level.label }))
  return (
    <Select
      size="sm"
      aria-label={label}
      disabled={!onChange}
      className={className}
      options={none ? [{ value: unset, label: none }, ...options] : options}
      value={value ?? unset}
      onValueChange={(next) => onChange?.(levels.find(({ role }) => role === next)?.role)}
    />
  )
}
