import type { LucideIcon } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Separator } from '#core/ui/Separator.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'

interface RibbonButtonProps {
  icon: LucideIcon
  label: string
  /** What it does, where the name doesn't say it. */
  help?: string
  active?: boolean
  onClick: () => void
}

/** A command of the ribbon with its name. */
export function RibbonButton({ icon: Icon, label, help, active, onClick }: RibbonButtonProps) {
  const button = (
    <Button
      variant="ghost"
      size="sm"
      aria-pressed={active}
      onClick={onClick}
      className="text-sm aria-pressed:bg-primary-tint aria-pressed:text-primary"
    >
      <Icon aria-hidden /> {label}
    </Button>
  )
  return help ? <Tooltip content={help}>{button}</Tooltip> : button
}

export const RibbonSeparator = () => <Separator orientation="vertical" className="mx-1 h-5" />
