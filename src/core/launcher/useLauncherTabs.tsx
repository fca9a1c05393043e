import type { ReactNode } from 'react'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { LAUNCHER_TABS, type LauncherTab } from './launcherApps.ts'

/** The tabs worth showing: one without apps, or with the same apps as "All", would say nothing. */
export function useLauncherTabs(): { value: LauncherTab; label: ReactNode }[] {
  const { categoryCounts, config, folders } = useAppLauncher()
  const tabs = [
    ...LAUNCHER_TABS.map(({ key, label }) => ({ key, label, count: categoryCounts[key] })),
    { key: 'superadmin' as const, label: 'Admin', count: categoryCounts.superadmin },
  ].filter(({ key, count }) => key === 'all' || (count > 0 && count < categoryCounts.all))

  return [
    ...tabs,
    ...(folders.length > 0
      ? [{ key: 'folders' as const, label: 'Folders', count: folders.length }]
      : []),
  ].map(({ key, label, count }) => ({
    value: key,
    label: config.showTabCounts ? (
      <>
        {label}
        <span className="font-normal text-muted-foreground text-xs tabular-nums">{count}</span>
      </>
    ) : (
      label
    ),
  }))
}
