import { useEffect } from 'react'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { CompanySwitcher } from './CompanySwitcher.tsx'
import { PinButton } from './PinButton.tsx'

interface ViewTitleProps {
  title: string
  /** The part of the view that is open. */
  part?: string
  /** False where tabs below the title name the part already. */
  showsPart: boolean
  /** Whose view it is stands in the sidebar, unless that is hidden. */
  showsCompany: boolean
  /** None for what can't be pinned. */
  pin?: { isPinned: boolean; toggle: () => void }
}

export function ViewTitle({ title, part, showsPart, showsCompany, pin }: ViewTitleProps) {
  const announce = useAnnounce()
  const spoken = part ? `${title}, ${part}` : title
  useEffect(() => announce?.(spoken), [announce, spoken])
  return (
    <div className="group flex min-w-0 items-center gap-1">
      {showsCompany && <CompanySwitcher isCompact />}
      <h1 className="truncate font-semibold">{title}</h1>
      {showsPart && <span className="ml-1 truncate text-muted-foreground">{part}</span>}
      {pin && <PinButton isPinned={pin.isPinned} onToggle={pin.toggle} />}
    </div>
  )
}
