import { useEffect, useRef } from 'react'
import { openingView, useAppLauncher } from './AppLauncherProvider.tsx'
import { HomeBar } from './HomeBar.tsx'
import { LauncherPanel } from './LauncherPanel.tsx'

/** The suite's first screen. */
export default function LauncherHome() {
  const { changeView, config } = useAppLauncher()
  const { keepView } = config.behaviorConfig
  const search = useRef<HTMLInputElement>(null)
  useEffect(() => {
    changeView(openingView(keepView))
    search.current?.focus()
  }, [changeView, keepView])
  return (
    <div className="flex h-dvh flex-col">
      <HomeBar />
      <main className="min-h-0 flex-1 overflow-y-auto pt-[min(8vh,4rem)] pb-8">
        <h1 className="sr-only">Apps</h1>
        <LauncherPanel searchRef={search} />
      </main>
    </div>
  )
}
