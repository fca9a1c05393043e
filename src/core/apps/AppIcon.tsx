import { cn } from '#core/ui/cn.ts'
import { useAppIconOverrides } from './AppIconOverridesProvider.tsx'
import type { AppIconComponent } from './appIconGlyph.tsx'
import { appIconMap, tile } from './appIcons.tsx'
import { furtherAppIcons } from './furtherAppIcons.tsx'
import { suiteApps } from './suiteApps.ts'

/** For an app that has no drawn icon: the one that it names for itself, on a plain tile. */
const ownIcons = new Map<string, AppIconComponent>()

function ownIconOf(appId: string): AppIconComponent | undefined {
  const app = suiteApps().find(({ id }) => id === appId)
  if (app && !ownIcons.has(appId)) ownIcons.set(appId, tile(app.icon, app.color, app.color))
  return ownIcons.get(appId)
}

/** The icon under which the current workspace knows an app. */
export function AppIcon({ appId, className }: { appId: string; className?: string }) {
  const { getOverriddenIcon } = useAppIconOverrides()
  const Icon =
    getOverriddenIcon(appId) ?? appIconMap[appId] ?? furtherAppIcons[appId] ?? ownIconOf(appId)
  return Icon && <Icon className={cn('size-6 shrink-0', className)} />
}
