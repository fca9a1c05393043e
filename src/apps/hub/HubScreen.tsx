import { PackageOpen, RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import { orvaneAppIcon as OrvaneIcon } from '#core/apps/appIcons.tsx'
import { desktopBridge } from '#core/desktop/desktopBridge.ts'
import { WindowTitleBar } from '#core/desktop/WindowTitleBar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { AppRow } from './AppRow.tsx'
import { useHub } from './useHub.ts'

/** Sees, installs, updates, opens and removes the maker's other apps. */
export function HubScreen() {
  const { catalog, installed, activities, refresh, act } = useHub()
  const platform = desktopBridge()?.platform ?? ''
  useEffect(() => {
    document.title = 'Orvane Hub'
  }, [])
  return (
    <div className="flex h-dvh flex-col">
      <WindowTitleBar className="gap-2">
        <OrvaneIcon className="size-5" />
        <span className="flex-1 font-semibold">Orvane Hub</span>
      </WindowTitleBar>
      <main className="min-h-0 flex-1 overflow-y-auto px-6 py-8">
        <div className="mx-auto max-w-3xl">
          <div className="flex items-end justify-between gap-4">
            <div>
              <h1 className="font-semibold text-xl tracking-tight">Apps</h1>
              <p className="text-muted-foreground">
                One account and one workspace for all of them.
              </p>
            </div>
            <Button variant="ghost" onClick={refresh} className="-mr-3">
              <RefreshCw aria-hidden />
              Check for updates
            </Button>
          </div>
          <div className="mt-5 overflow-hidden rounded-lg border bg-card">
            <QueryView
              query={catalog}
              loading={<ListSkeleton className="p-4" />}
              failure="The list of apps could not be loaded."
              empty={<EmptyState icon={PackageOpen} title="No apps are published at the moment." />}
            >
              {(apps) => (
                <ul className="divide-y">
                  {apps.map((app) => (
                    <AppRow
                      key={app.id}
                      app={app}
                      installed={installed[app.id]}
                      activity={activities[app.id]}
                      platform={platform}
                      onAction={(action) => act(app.id, action)}
                    />
                  ))}
                </ul>
              )}
            </QueryView>
          </div>
        </div>
      </main>
    </div>
  )
}
