import { ExternalLink } from 'lucide-react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { useDesktopUpdater } from '#core/desktop/useDesktopUpdater.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { BUILD_VERSION } from '#core/start/resetCachesOnNewVersion.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { downloadPageOrigin, statusPageOrigin } from '#desktop/origins.ts'
import { shortcuts } from '../frame/shortcuts.ts'
import { updateStatusText } from './updateStatusText.ts'

const changes = [
  {
    version: BUILD_VERSION,
    date: 'January 2027',
    note: 'Companies are set up in three steps, with a chart of accounts and tax rates of their own.',
  },
]
const links = [
  ['Home page', `${downloadPageOrigin}/fiscora`],
  ['Service status', statusPageOrigin],
] as const

export default function AboutPanel() {
  const updater = useDesktopUpdater()
  const { state, newVersion, progressPercent, errorMessage } = updater
  return (
    <>
      <Card className="flex items-start gap-4">
        <AppIcon appId="fiscora" className="size-10" />
        <div className="min-w-0 flex-1">
          <p className="flex items-center gap-2 font-semibold text-base">
            Fiscora <Badge>v{updater.version || BUILD_VERSION}</Badge>
          </p>
          <p className="font-mono text-muted-foreground text-xs">ORVANE-FISCORA</p>
          <p role="status" className="mt-2 text-muted-foreground">
            {updater.available
              ? updateStatusText(state, newVersion, progressPercent, errorMessage)
              : 'The desktop app updates itself; this page is always the latest one.'}
          </p>
        </div>
        {updater.available &&
          (state === 'downloaded' ? (
            <Button onClick={updater.restartToUpdate}>Restart to install</Button>
          ) : (
            <Button
              variant="outline"
              disabled={state === 'checking' || state === 'downloading'}
              onClick={updater.check}
            >
              Check for updates
            </Button>
          ))}
      </Card>
      <div className="mt-3 flex gap-2">
        {links.map(([label, address]) => (
          <a
            key={address}
            href={address}
            target="_blank"
            rel="noreferrer"
            className={buttonClass('outline')}
          >
            <ExternalLink aria-hidden /> {label}
          </a>
        ))}
      </div>
      <SettingList title="Keyboard shortcuts">
        {shortcuts.map(([keys, action]) => (
          <div key={keys} className="flex items-center justify-between">
            {action}
            <kbd className="rounded-sm bg-muted px-1.5 py-0.5 font-sans text-muted-foreground text-xs ring-1 ring-border ring-inset">
              {keys}
            </kbd>
          </div>
        ))}
      </SettingList>
      <SettingList title="Recent changes">
        {changes.map(({ version, date, note }) => (
          <div key={version}>
            <p className="font-medium">
              {version} <span className="font-normal text-muted-foreground text-xs">{date}</span>
            </p>
            <p className="text-muted-foreground">{note}</p>
          </div>
        ))}
      </SettingList>
    </>
  )
}
