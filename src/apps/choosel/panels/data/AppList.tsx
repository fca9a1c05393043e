import type { LucideIcon } from 'lucide-react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import type { LauncherApp } from '#core/launcher/launcherApps.ts'
import { Button } from '#core/ui/Button.tsx'
import { SettingsCard, SettingsSectionHeader } from '../../parts/SettingsCard.tsx'

interface AppListProps {
  icon: LucideIcon
  title: string
  apps: LauncherApp[]
  /** How apps come into the list. */
  hint: string
  onClear: () => void
}

export function AppList({ icon, title, apps, hint, onClear }: AppListProps) {
  return (
    <SettingsCard>
      <div className="flex items-start justify-between">
        <SettingsSectionHeader icon={icon} title={title} description={hint} />
        {apps.length > 0 && (
          <Button variant="ghost" size="sm" onClick={onClear}>
            Clear
          </Button>
        )}
      </div>
      {apps.length > 0 && (
        <ul className="flex flex-wrap gap-x-4 gap-y-2 pl-6.5">
          {apps.map(({ id, name }) => (
            <li key={id} className="flex items-center gap-1.5">
              <AppIcon appId={id} className="size-5" />
              {name}
            </li>
          ))}
        </ul>
      )}
    </SettingsCard>
  )
}
