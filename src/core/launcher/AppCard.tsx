import type { HTMLAttributes, MouseEvent, ReactNode } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { prefetchAppModule } from '#core/apps/suiteApps.ts'
import { cn } from '#core/ui/cn.ts'
import { Kbd } from '#core/ui/Kbd.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import type { LauncherApp } from './launcherApps.ts'
import { cardClass, iconClass, labelClass, stagger } from './launcherLook.ts'
import { createSoundPlayer } from './launcherSounds.ts'

interface AppCardProps {
  app: LauncherApp
  /** Whether anything moves. */
  moves: boolean
  enters: boolean
  /** Enter in the search field opens it. */
  isFirstHit: boolean
  position: number
  cellProps: HTMLAttributes<HTMLElement>
  onPick: () => void
  /** Its menu, while it is the focused card. */
  children: ReactNode
}

export function AppCard({
  app,
  moves,
  enters,
  isFirstHit,
  position,
  cellProps,
  onPick,
  children,
}: AppCardProps) {
  const { config } = useAppLauncher()
  const { accessibilityConfig, animationConfig, cardStyle, feedbackConfig } = config
  const card = {
    ...cellProps,
    'aria-label': app.name,
    'aria-description': app.description,
    // The menu reports its clicks here too.
    onClick: ({ target, currentTarget }: MouseEvent) => {
      if ((target as Element).closest('button, [role=gridcell]') === currentTarget) onPick()
    },
    onPointerEnter: () => {
      prefetchAppModule(app.id)
      createSoundPlayer(feedbackConfig)('hover')
    },
  }
  return (
    <div
      {...card}
      style={{
        transitionDuration: moves ? '150ms' : '0s',
        animationDuration: '200ms',
        animationDelay: `${position * stagger[animationConfig.staggerSpeed]}ms`,
      }}
      className={cn(
        cardClass(config, moves),
        enters && 'animate-appear',
        isFirstHit && 'border-primary',
      )}
    >
      <AppIcon appId={app.id} className={iconClass[cardStyle.size]} />
      <span className="min-w-0 flex-1">
        <span
          className={cn(
            'block truncate font-medium',
            labelClass[accessibilityConfig.labelFontSize],
          )}
        >
          {app.name}
        </span>
        {cardStyle.showDescriptions && cardStyle.size !== 'compact' && (
          <span
            className={cn(
              'mt-0.5 line-clamp-2 text-2xs leading-3.5',
              !accessibilityConfig.highContrast && 'text-muted-foreground',
            )}
          >
            {app.description}
          </span>
        )}
      </span>
      {isFirstHit && <Kbd keys="↵" className="group-hover:hidden" />}
      {children}
    </div>
  )
}
