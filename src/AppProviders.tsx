import { QueryClientProvider } from '@tanstack/react-query'
import { lazy, type ReactNode, Suspense } from 'react'
import { AppIconOverridesProvider } from '#core/apps/AppIconOverridesProvider.tsx'
import { useClosedMessage } from '#core/data/closedSystem.ts'
import { queryClient } from '#core/data/queries.ts'
import { DesktopUpdateToast } from '#core/desktop/DesktopUpdateToast.tsx'
import { AppLauncherProvider } from '#core/launcher/AppLauncherProvider.tsx'
import { AuthProvider, useAuth } from '#core/session/AuthProvider.tsx'
import { ThemeProvider } from '#core/theme/ThemeProvider.tsx'
import { LiveRegionAnnouncer } from '#core/ui/LiveRegionAnnouncer.tsx'
import { TooltipProvider } from '#core/ui/Tooltip.tsx'
import { Toaster } from '#core/ui/toast.tsx'
import { WorkspaceProvider } from '#core/workspaces/WorkspaceProvider.tsx'

export const ConfirmHost = lazy(async () => ({
  default: (await import('#core/ui/confirm.tsx')).ConfirmHost,
}))

const ClosedCurtain = lazy(async () => ({
  default: (await import('#core/start/ClosedCurtain.tsx')).ClosedCurtain,
}))
const ToldOnline = lazy(async () => ({
  default: (await import('#core/talk/onlineMembers.tsx')).ToldOnline,
}))
const SkinLook = lazy(async () => ({
  default: (await import('#core/theme/SkinProvider.tsx')).SkinLook,
}))

/** Nobody is asked anything, or has a look of their own, before they are signed in: the sign-in need not carry it. */
function ForMembers() {
  const { user } = useAuth()
  const closed = useClosedMessage()
  return (
    <>
      {/* Questions wait for nothing else, nor does one that stands there go while the curtain loads. */}
      <Suspense>{user && <ConfirmHost />}</Suspense>
      <Suspense>
        {user && <SkinLook />}
        {user && <ToldOnline />}
        {user && closed !== undefined && <ClosedCurtain message={closed} />}
      </Suspense>
    </>
  )
}

/** Everything that lives as long as the page, from the outside in. Each level may use those outside it. */
export function AppProviders({ children }: { children: ReactNode }) {
  return (
    <QueryClientProvider client={queryClient}>
      <ThemeProvider>
        <AuthProvider>
          <WorkspaceProvider>
            <AppIconOverridesProvider>
              <AppLauncherProvider>
                <TooltipProvider>
                  <LiveRegionAnnouncer>
                    <Toaster />
                    <ForMembers />
                    <DesktopUpdateToast />
                    {children}
                  </LiveRegionAnnouncer>
                </TooltipProvider>
              </AppLauncherProvider>
            </AppIconOverridesProvider>
          </WorkspaceProvider>
        </AuthProvider>
      </ThemeProvider>
    </QueryClientProvider>
  )
}
