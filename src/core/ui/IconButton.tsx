import type { LucideIcon } from 'lucide-react'
import { Button, type ButtonProps } from './Button.tsx'
import { Tooltip } from './Tooltip.tsx'

interface IconButtonProps extends Omit<ButtonProps, 'size' | 'children'> {
  icon: LucideIcon
  /** What it does: its name for screen readers and its tooltip. */
  label: string
  size?: 'icon' | 'icon-sm'
  side?: 'top' | 'right' | 'bottom' | 'left'
}

export function IconButton({ icon: Icon, label, size = 'icon', side, ...props }: IconButtonProps) {
  return (
    <Tooltip content={label} side={side}>
      <Button variant="ghost" size={size} aria-label={label} {...props}>
        <Icon aria-hidden />
      </Button>
    </Tooltip>
  )
}
