import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Switch } from '#core/ui/Switch.tsx'

interface SettingsCardProps {
  accented?: boolean
  className?: string
  children: ReactNode
}

export function SettingsCard({ accented, className, children }: SettingsCardProps) {
  return (
    <Card
      className={cn(
        'flex flex-col gap-4 transition-transform hover:-translate-y-px',
        accented && 'border-ring/50 bg-primary-tint',
        className,
      )}
    >
      {children}
    </Card>
  )
}

export interface SettingsSectionHeaderProps {
  icon: LucideIcon
  title: string
  description?: ReactNode
}

export function SettingsSectionHeader({
  icon: Icon,
  title,
  description,
}: SettingsSectionHeaderProps) {
  return (
    <div className="flex items-start gap-2.5">
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
      <div>
        <h2 className="font-medium text-base">{title}</h2>
        {description && <p className="text-muted-foreground">{description}</p>}
      </div>
    </div>
  )
}

interface SettingsSwitchRowProps {
  icon: LucideIcon
  label: string
  description?: ReactNode
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

export function SettingsSwitchRow({
  icon: Icon,
  label,
  description,
  checked,
  onCheckedChange,
}: SettingsSwitchRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is its control.
    <label className="flex items-center gap-2.5">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block font-medium">{label}</span>
        {description && <span className="block text-muted-foreground text-xs">{description}</span>}
      </span>
      <Switch checked={checked} onCheckedChange={onCheckedChange} />
    </label>
  )
}
