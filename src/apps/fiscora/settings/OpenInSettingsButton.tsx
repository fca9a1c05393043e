import { Settings } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

interface OpenInSettingsButtonProps {
  panelKey: string
  label?: string
  /** The icon alone. */
  compact?: boolean
  /** Something there differs from the defaults. */
  customized?: boolean
}

/** Leads from a screen to the settings that concern it. */
export function OpenInSettingsButton({
  panelKey,
  label = 'Settings',
  compact = true,
  customized = false,
}: OpenInSettingsButtonProps) {
  const { setActiveSection, setSettingsPanel } = useCompanyContext()
  const open = () => {
    setSettingsPanel(panelKey)
    setActiveSection('settings')
  }
  const dot = customized && (
    <span
      role="img"
      aria-label="Customized"
      data-testid="open-settings-customized-dot"
      className="size-1.5 rounded-full bg-primary"
    />
  )
  if (!compact) {
    return (
      <Button variant="outline" size="sm" onClick={open}>
        <Settings aria-hidden /> {label} {dot}
      </Button>
    )
  }
  const name = `Open ${label} in Settings${customized ? ' (customized)' : ''}`
  return (
    <Tooltip content={name} side="bottom">
      <Button variant="ghost" size="icon" aria-label={name} onClick={open}>
        <Settings aria-hidden />
        {dot && <span className="absolute top-1 right-1 flex">{dot}</span>}
      </Button>
    </Tooltip>
  )
}
