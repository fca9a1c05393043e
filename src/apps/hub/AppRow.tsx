import { CircleAlert, Info, MoreHorizontal } from 'lucide-react'
import { appIconMap } from '#core/apps/appIcons.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import type { InstalledApp } from '#desktop/bridge.ts'
import { explainDownload } from '#desktop/explainDownload.ts'
import type { HubCatalogApp } from '#desktop/hub/shared/catalog.ts'
import { type AppStatus, appStatus, type HubAction } from './appStatus.ts'
import type { AppActivity } from './useHub.ts'

const labels: Record<HubAction, string> = {
  install: 'Install',
  update: 'Update',
  open: 'Open',
  remove: 'Remove',
  cancel: 'Cancel',
  visit: 'Download page',
}

const failures: Partial<Record<HubAction, string>> = {
  install: 'could not be installed',
  update: 'could not be updated',
  open: 'could not be opened',
  remove: 'could not be removed',
}

interface AppRowProps {
  app: HubCatalogApp
  installed?: InstalledApp
  activity?: AppActivity
  platform: string
  onAction: (action: HubAction) => Promise<void>
}

export function AppRow({ app, installed, activity, platform, onAction }: AppRowProps) {
  const { asked, event } = activity ?? {}
  const status = appStatus(app, installed, event, platform)
  const { action, more } = status
  const isPrimary = action === 'install' || action === 'update'

  return (
    <li className="flex gap-4 px-4 py-3.5">
      <AppMark app={app} />
      <div className="min-w-0 flex-1 self-center">
        <h2 className="truncate font-medium text-base">{app.productName}</h2>
        <StatusLine status={status} />
        {event?.phase === 'error' && (
          <p role="alert" className="mt-1.5 flex items-start gap-1.5">
            <CircleAlert aria-hidden className="mt-0.5 size-4 shrink-0 text-destructive" />
            <span>
              {`${app.productName} ${failures[asked ?? 'install'] ?? 'did not do that'}. `}
              <span className="text-muted-foreground">{explainDownload(event.message ?? '')}</span>
            </span>
          </p>
        )}
        {event?.phase === 'done' && event.message && (
          <p role="status" className="mt-1.5 flex items-start gap-1.5">
            <Info aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" />
            {event.message}
          </p>
        )}
      </div>
      <div className="flex items-center gap-1 self-center">
        {action && (
          <Button
            variant={isPrimary ? 'default' : 'outline'}
            onClick={() => onAction(action)}
            className="min-w-22"
          >
            {event?.phase === 'error' && asked === action ? 'Try again' : labels[action]}
          </Button>
        )}
        <div className="w-8">
          {more.length > 0 && (
            <DropdownMenu
              align="end"
              trigger={<IconButton icon={MoreHorizontal} label={`More for ${app.productName}`} />}
            >
              {more.map((step) => (
                <MenuItem
                  key={step}
                  destructive={step === 'remove'}
                  onClick={() => void onAction(step)}
                >
                  {labels[step]}
                </MenuItem>
              ))}
            </DropdownMenu>
          )}
        </div>
      </div>
    </li>
  )
}

function StatusLine({ status: { text, tone, progress } }: { status: AppStatus }) {
  return (
    <>
      <p
        className={cn(
          'truncate tabular-nums',
          tone === 'news' ? 'text-primary' : 'text-muted-foreground',
        )}
      >
        {text}
      </p>
      {progress !== undefined && (
        <div
          role="progressbar"
          aria-label={text}
          aria-valuenow={progress === null ? undefined : Math.round(progress)}
          className="mt-2 max-w-96"
        >
          <Bar fraction={progress === null ? null : progress / 100} />
        </div>
      )}
    </>
  )
}

/** The app's icon, or its initial when the catalog is newer than this hub. */
function AppMark({ app }: { app: HubCatalogApp }) {
  const Icon = appIconMap[app.id]
  if (Icon) return <Icon className="size-10 shrink-0" />
  return (
    <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-accent font-semibold text-lg text-muted-foreground">
      {app.productName.charAt(0)}
    </span>
  )
}
