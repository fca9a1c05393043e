import type { LucideIcon } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Separator } from '#core/ui/Separator.tsx'

interface RibbonButtonProps {
  icon: LucideIcon
  label: string
  active?: boolean
  onClick: () => void
}

/** A command of the ribbon with its name. */
export const RibbonButton = ({ icon: Icon, label, active, onClick }: RibbonButtonProps) => (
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

export const RibbonSeparator = () => <Separator orientation="vertical" className="mx-1 h-5" />
