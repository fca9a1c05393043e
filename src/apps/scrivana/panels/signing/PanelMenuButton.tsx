import type { LucideIcon } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'

interface PanelMenuButtonProps {
  icon: LucideIcon
  label: string
  onClick: () => void
  destructive?: boolean
}

export const PanelMenuButton = ({
  icon: Icon,
  label,
  onClick,
  destructive,
}: PanelMenuButtonProps) => (
  <button
    type="button"
    onClick={onClick}
    className={cn(
      'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent',
      destructive && 'text-destructive hover:bg-destructive-tint',
    )}
  >
    <Icon aria-hidden className="size-4 shrink-0" />
    <span className="truncate">{label}</span>
  </button>
)
