import { lazy, Suspense } from 'react'
import { generatePath, Navigate, Outlet, Route, Routes, useParams } from 'react-router'
import { ownApp, type SuiteApp, suiteApps } from '#core/apps/suiteApps.ts'
import { DesktopWindowBar } from '#core/desktop/DesktopWindowBar.tsx'
import { SwitchedOff } from '#core/frame/SwitchedOff.tsx'
import { useSettledLocation } from '#core/frame/useSettledLocation.ts'
import AuthPage from '#core/session/AuthPage.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { handedDevice } from '#core/session/handedDevice.ts'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { DesktopRenderBoundary } from '#core/ui/DesktopRenderBoundary.tsx'
import { useSwitchedOff } from '#core/workspaces/useOpenApps.ts'
import { WorkspaceGate } from '#core/workspaces/WorkspaceGate.tsx'
import { ConfirmHost } from './AppProviders.tsx'
import { loadHome } from './bringPlace.ts'
import { PageTitleSync } from './PageTitleSync.tsx'
import { apps } from './registry.ts'

const LauncherHome = lazy(loadHome)
const SignedInElsewhere = lazy(() => import('#core/session/SignedInElsewhere.tsx'))
const ResetPasswordPage = lazy(() => import('#core/session/ResetPasswordPage.tsx'))

const screens = new Map(apps.map((app) => [app.id, lazy(app.load)]))

function AppScreen({ app }: { app: SuiteApp }) {
  const { user, loading } = useAuth()
  const isOff = useSwitchedOff()
  const Screen = screens.get(app.id)
  // Whoever tries an app without an account is asked before something is lost, too.
  if (app.hasSamples && !user && !loading) {
    return (
      Screen && (
        <>
          <ConfirmHost />
          <Screen />
        </>
      )
    )
  }
  return (
    <WorkspaceGate>
      {isOff(app.id) ? <SwitchedOff app={app} /> : Screen && <Screen />}
    </WorkspaceGate>
  )
}

/** Sends an address that an app had, or is known by, to its place there: "/page/5f…" is a note. */
function Elsewhere({ place }: { place: string }) {
  return <Navigate replace to={generatePath(place, useParams())} />
}

function SignInWindow() {
  return (
    <>
      <DesktopWindowBar />
      <Outlet />
    </>
  )
}

/**
 * The equity product has a short table of its own; every other target mounts the apps that exist
 * under their prefixes. A path outside the table ends on the first screen: a product's own app, or
 * the launcher in the suite.
 */
export function AppRoutes() {
  const mounted = suiteApps()
  const home = ownApp()?.route ?? '/'
  const location = useSettledLocation()
  const guest = handedDevice()
  if (guest && ![guest.path, '/auth'].includes(location.pathname)) {
    return <Navigate replace to={guest.path} />
  }
  return (
    <>
      <PageTitleSync />
      <Suspense fallback={<RouteLoader />}>
        <DesktopRenderBoundary windowControls={<DesktopWindowBar />}>
          <Routes location={location}>
            {mounted.map((app) => (
              <Route key={app.id} path={app.route} element={<AppScreen app={app} />}>
                {app.paths?.map((path) => (
                  <Route key={path} path={path} element={null} />
                ))}
              </Route>
            ))}
            {mounted.flatMap(({ route, aliases = {} }) =>
              Object.entries(aliases).map(([path, place]) => (
                <Route key={path} path={path} element={<Elsewhere place={route + place} />} />
              )),
            )}
            {home === '/' && (
              <Route
                path="/"
                element={
                  <WorkspaceGate>
                    <LauncherHome />
                  </WorkspaceGate>
                }
              />
            )}
            <Route element={<SignInWindow />}>
              <Route path="/auth" element={<AuthPage home={home} />} />
              <Route path="/reset-password" element={<ResetPasswordPage />} />
              <Route path="/signed-in" element={<SignedInElsewhere />} />
            </Route>
            <Route path="*" element={<Navigate replace to={home} />} />
          </Routes>
        </DesktopRenderBoundary>
      </Suspense>
    </>
  )
}
