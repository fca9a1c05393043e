import { CircleCheck, ExternalLink, Keyboard } from 'lucide-react'
import { describeUpdateStatus, useDesktopUpdater } from '#core/desktop/useDesktopUpdater.ts'
import { BUILD_VERSION } from '#core/start/resetCachesOnNewVersion.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ProductMark } from '#core/ui/ProductMark.tsx'
import { downloadPageOrigin } from '#desktop/origins.ts'
import { useSettingsHost } from '../page/SettingsHost.ts'

export default function AboutSection() {
  const { onOpenShortcuts } = useSettingsHost()
  const updater = useDesktopUpdater()
  return (
    <div className="flex flex-col gap-4">
      <Card className="flex gap-4">
        <ProductMark className="size-10" />
        <div>
          <p className="flex items-center gap-2 font-semibold text-base">
            Sharewick <Badge>v{updater.version || BUILD_VERSION}</Badge>
          </p>
          <p className="text-muted-foreground">
            Equity, cap tables, rounds, options, waterfall, and stakeholder portals.
          </p>
          {updater.available ? (
            <UpdateStatus {...updater} />
          ) : (
            <p className="mt-3 text-muted-foreground">
              Automatic updates are available in the Sharewick desktop app.
            </p>
          )}
        </div>
      </Card>
      <Card>
        <h3 className="mb-3 font-medium">References</h3>
        <div className="flex gap-2">
          <Button variant="outline" onClick={onOpenShortcuts}>
            <Keyboard aria-hidden /> Keyboard shortcuts
          </Button>
          <a
            href={`${downloadPageOrigin}/sharewick`}
            target="_blank"
            rel="noreferrer"
            className={buttonClass('outline')}
          >
            <ExternalLink aria-hidden /> What's new
          </a>
        </div>
      </Card>
    </div>
  )
}

function UpdateStatus({
  state,
  newVersion,
  progressPercent,
  errorMessage,
  check,
  restartToUpdate,
}: ReturnType<typeof useDesktopUpdater>) {
  return (
    <div className="mt-3">
      <p role="status">{describeUpdateStatus(state, newVersion, progressPercent, errorMessage)}</p>
      <div className="mt-2 flex items-center gap-3">
        {state === 'downloaded' ? (
          <Button size="sm" onClick={restartToUpdate}>
            Restart to update
          </Button>
        ) : (
          <Button
            size="sm"
            variant="outline"
            disabled={state === 'checking' || state === 'downloading'}
            onClick={check}
          >
            Check for updates
          </Button>
        )}
        {state === 'idle' && (
          <span className="flex items-center gap-1.5 text-success">
            <CircleCheck aria-hidden className="size-4" /> Up to date
          </span>
        )}
      </div>
    </div>
  )
}
