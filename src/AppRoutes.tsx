import { lazy, type ReactNode, Suspense } from 'react'
import { Navigate, Outlet, Route, Routes } from 'react-router'
import { appsOfTarget, type SuiteApp } from '#core/apps/suiteApps.ts'
import { DesktopWindowBar } from '#core/desktop/DesktopWindowBar.tsx'
import AuthPage from '#core/session/AuthPage.tsx'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { DesktopRenderBoundary } from '#core/ui/DesktopRenderBoundary.tsx'
import { WorkspaceGate } from '#core/workspaces/WorkspaceGate.tsx'
import { PageTitleSync } from './PageTitleSync.tsx'
import { apps } from './registry.ts'

const LauncherHome = lazy(() => import('#core/launcher/LauncherHome.tsx'))
const ResetPasswordPage = lazy(() => import('#core/session/ResetPasswordPage.tsx'))

const screens = new Map(apps.map((app) => [app.id, lazy(app.load)]))

function AppScreen({ app, windowBar }: { app: SuiteApp; windowBar: ReactNode }) {
  const Screen = screens.get(app.id)
  return <WorkspaceGate windowControls={windowBar}>{Screen && <Screen />}</WorkspaceGate>
}

function SignInWindow({ bar }: { bar: ReactNode }) {
  return (
    <>
      {bar}
      <Outlet />
    </>
  )
}

/**
 * The equity product has a short table of its own; every other target mounts the apps that exist
 * under their prefixes. A path outside the table ends on the first screen: a product's own app, or
 * the launcher in the suite.
 */
export function AppRoutes({ target }: { target: string }) {
  const mounted = appsOfTarget(apps, target)
  const ownApp = mounted.find((app) => app.id === target)
  const home = ownApp?.route ?? '/'
  // The suite's window has the system's frame.
  const windowBar = target !== 'orvane' && <DesktopWindowBar />
  return (
    <>
      <PageTitleSync />
      <Suspense fallback={<RouteLoader />}>
        <DesktopRenderBoundary windowControls={windowBar}>
          <Routes>
            {mounted.map((app) => (
              <Route
                key={app.id}
                path={app.route}
                element={<AppScreen app={app} windowBar={windowBar} />}
              >
                {app.paths?.map((path) => (
                  <Route key={path} path={path} element={null} />
                ))}
              </Route>
            ))}
            {!ownApp && (
              <Route
                path="/"
                element={
                  <WorkspaceGate>
                    <LauncherHome />
                  </WorkspaceGate>
                }
              />
            )}
            <Route element={<SignInWindow bar={windowBar} />}>
              <Route path="/auth" element={<AuthPage home={home} />} />
              <Route path="/reset-password" element={<ResetPasswordPage />} />
            </Route>
            <Route path="*" element={<Navigate replace to={home} />} />
          </Routes>
        </DesktopRenderBoundary>
      </Suspense>
    </>
  )
}
