import { Cloud, RotateCw } from 'lucide-react'
import type { AppLauncherState } from '#core/launcher/AppLauncherProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { SettingsCard, SettingsSwitchRow } from '../../parts/SettingsCard.tsx'

const texts: Record<AppLauncherState['syncStatus'], string> = {
  idle: 'Not synced yet',
  syncing: 'Syncing…',
  synced: 'Up to date',
  offline: "Can't reach the backend. Your changes are kept on this device.",
  error: "The last changes weren't saved there. They are kept on this device.",
}

type CloudSyncProps = Pick<
  AppLauncherState,
  'cloudSyncEnabled' | 'syncStatus' | 'lastSyncedAt' | 'toggleCloudSync' | 'syncNow'
>

export function CloudSync({
  cloudSyncEnabled,
  syncStatus,
  lastSyncedAt,
  toggleCloudSync,
  syncNow,
}: CloudSyncProps) {
  return (
    <SettingsCard accented={cloudSyncEnabled}>
      <SettingsSwitchRow
        icon={Cloud}
        label="Cloud sync"
        description="The same arrangement on every device where you turn this on"
        checked={cloudSyncEnabled}
        onCheckedChange={toggleCloudSync}
      />
      {cloudSyncEnabled && (
        <div className="flex items-center gap-3 pl-6.5">
          <p role="status" className="min-w-0 flex-1 text-muted-foreground">
            {texts[syncStatus]}
            {lastSyncedAt && ` (last synced ${timeAgo(lastSyncedAt, new Date())})`}
          </p>
          <Button variant="outline" size="sm" onClick={syncNow}>
            <RotateCw aria-hidden /> Sync now
          </Button>
        </div>
      )}
    </SettingsCard>
  )
}
