import { Pin, PinOff } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'

interface PinButtonProps {
  isPinned: boolean
  onToggle: () => void
}

export function PinButton({ isPinned, onToggle }: PinButtonProps) {
  return (
    <IconButton
      icon={isPinned ? PinOff : Pin}
      size="icon-sm"
      side="bottom"
      label={isPinned ? 'Unpin from the sidebar' : 'Pin to the sidebar'}
      onClick={onToggle}
      className="text-muted-foreground not-group-hover:out-of-sight transition-opacity"
    />
  )
}
