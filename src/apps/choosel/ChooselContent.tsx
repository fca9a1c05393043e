import { useAppLauncher } from '#core/launcher/AppLauncherProvider.tsx'
import { categories } from './categories.tsx'

/** The settings of one category. Every choice takes effect at once. */
export function ChooselContent({ category }: { category: string }) {
  const launcher = useAppLauncher()
  const Panel = categories.find(({ id }) => id === category)?.Panel
  return Panel && <Panel {...launcher} />
}
