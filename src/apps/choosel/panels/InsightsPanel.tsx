import { ChartColumn } from 'lucide-react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { eyeEmblem as EyeEmblem } from '#core/apps/furtherAppIcons.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import type { LauncherAnalytics } from '#core/launcher/launcherPreferences.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { SettingsCard, SettingsSectionHeader } from '../parts/SettingsCard.tsx'

interface InsightsPanelProps {
  analytics: LauncherAnalytics
  clearAnalytics: () => void
}

export function InsightsPanel({ analytics, clearAnalytics }: InsightsPanelProps) {
  const used = suiteApps()
    .flatMap((app) => {
      const usage = analytics.appUsage[app.id]
      return usage ? [{ ...app, ...usage }] : []
    })
    .sort((a, b) => b.count - a.count)
  const most = used[0]?.count ?? 1

  const clear = async () => {
    const agreed = await confirm({
      title: 'Clear usage insights?',
      description: 'The launcher forgets how often and when you opened each app.',
      confirmLabel: 'Clear insights',
      destructive: true,
    })
    if (agreed) clearAnalytics()
  }

  if (used.length === 0) {
    return (
      <SettingsCard className="items-center py-10 text-center">
        <EyeEmblem size={40} />
        <p className="text-muted-foreground">
          The apps you open will be counted here. Only you can see it.
        </p>
      </SettingsCard>
    )
  }
  return (
    <SettingsCard>
      <SettingsSectionHeader
        icon={ChartColumn}
        title="Your Apps"
        description={`Opened from the launcher since ${writeDate(analytics.firstLaunchDate)}. Only you can see it.`}
      />
      <ol className="flex flex-col gap-3">
        {used.map(({ id, title, count, lastUsed }) => (
          <li key={id} className="grid grid-cols-[1.25rem_8rem_1fr_3rem_7rem] items-center gap-3">
            <AppIcon appId={id} className="size-5" />
            <span className="truncate">{title}</span>
            <span
              aria-hidden
              className="h-1.5 rounded-full bg-primary"
              style={{ width: `${(count / most) * 100}%` }}
            />
            <span className="text-right tabular-nums">{count}×</span>
            <span className="text-right text-muted-foreground text-xs">
              {lastUsed > 0 && timeAgo(new Date(lastUsed), new Date())}
            </span>
          </li>
        ))}
      </ol>
      <Button variant="outline" size="sm" className="self-start" onClick={clear}>
        Clear insights
      </Button>
    </SettingsCard>
  )
}
