import { ownApp, suiteApps } from '#core/apps/suiteApps.ts'
import { landOn, type ViewGroup } from '#core/frame/appViews.ts'

export const loadHome = () => import('#core/launcher/LauncherHome.tsx')

/** Some apps choose their screens in another way; theirs come with the app. */
const viewsOf = import.meta.glob<readonly ViewGroup[] | undefined>('./apps/*/views.ts', {
  import: 'views',
})

/**
 * Brings the code of the place that an address names while the page still asks who is there and in which workspace.
 * Otherwise the app waits for those answers, and its screen for the app.
 */
export async function bringPlace(path: string): Promise<void> {
  const app = suiteApps().find(({ route }) => `${path}/`.startsWith(`${route}/`)) ?? ownApp()
  if (!app) return void (await loadHome())
  const [groups = []] = await Promise.all([viewsOf[`./apps/${app.id}/views.ts`]?.(), app.load()])
  const landing = landOn(groups, path.slice(app.route.length + 1), () => true)
  if (typeof landing === 'string' || 'refused' in landing) return
  const { view, tab } = landing
  ;(tab ?? view).screen?.preload?.()
}
