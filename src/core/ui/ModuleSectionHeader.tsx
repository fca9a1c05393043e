import { ChevronLeft, ChevronRight, Lightbulb, Settings, X } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { cn } from './cn.ts'
import { IconButton } from './IconButton.tsx'

interface ModuleSettingsButtonProps {
  onClick: () => void
  label?: string
}

export function ModuleSettingsButton({
  onClick,
  label = 'Module Settings',
}: ModuleSettingsButtonProps) {
  return (
    <IconButton
      icon={Settings}
      label={label}
      size="icon-sm"
      side="bottom"
      onClick={onClick}
      className="opacity-50 transition-opacity hover:opacity-100 focus-visible:opacity-100"
    />
  )
}

interface ModuleSectionHeaderProps {
  /** Its words are the title when none is given: "cap_table" reads "Cap Table". */
  moduleKey: string
  title?: string
  subtitle?: string
  count?: number
  actions?: ReactNode
  onOpenSettings?: () => void
  /** Shown in turn until they are dismissed. */
  quickTips?: string[]
  tipsDismissed?: boolean
  onDismissTips?: () => void
  className?: string
  children?: ReactNode
}

const titleOf = (key: string) =>
  key.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase())

export function ModuleSectionHeader({
  moduleKey,
  title = titleOf(moduleKey),
  subtitle,
  count,
  actions,
  onOpenSettings,
  quickTips = [],
  tipsDismissed = false,
  onDismissTips,
  className,
  children,
}: ModuleSectionHeaderProps) {
  const [dismissed, setDismissed] = useState(tipsDismissed)
  return (
    <div className={className}>
      <div className="flex min-h-8 items-center gap-1.5">
        <h2 className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">
          {title}
          {count !== undefined && ` (${count})`}
        </h2>
        {onOpenSettings && <ModuleSettingsButton onClick={onOpenSettings} />}
        {actions && <div className="ml-auto flex flex-wrap items-center gap-2">{actions}</div>}
      </div>
      {subtitle && <p className="text-muted-foreground">{subtitle}</p>}
      {quickTips.length > 0 && (
        <div
          inert={dismissed}
          className={cn(
            'grid transition-[grid-template-rows,opacity] duration-200',
            dismissed ? 'grid-rows-[0fr] opacity-0' : 'grid-rows-[1fr]',
          )}
        >
          <div className="overflow-hidden">
            <QuickTips
              key={moduleKey}
              tips={quickTips}
              paused={dismissed}
              onDismiss={() => {
                setDismissed(true)
                onDismissTips?.()
              }}
            />
          </div>
        </div>
      )}
      {children}
    </div>
  )
}

interface QuickTipsProps {
  tips: string[]
  paused: boolean
  onDismiss: () => void
}

function QuickTips({ tips, paused, onDismiss }: QuickTipsProps) {
  const [position, setPosition] = useState(0)
  const several = tips.length > 1
  const step = (by: number) => setPosition((now) => (now + by + tips.length) % tips.length)

  useEffect(() => {
    if (paused || tips.length < 2) return
    const rotation = setInterval(() => setPosition((now) => (now + 1) % tips.length), 8000)
    return () => clearInterval(rotation)
  }, [paused, tips.length])

  return (
    <div className="mt-2 flex min-h-9 items-center gap-2 rounded-md bg-muted py-1 pr-1 pl-3">
      <Lightbulb aria-hidden className="size-4 shrink-0 text-warning" />
      <p key={position} className="min-w-0 flex-1 animate-appear">
        {tips[position % tips.length]}
      </p>
      {several && (
        <>
          <IconButton
            icon={ChevronLeft}
            label="Previous tip"
            size="icon-sm"
            onClick={() => step(-1)}
          />
          <span className="text-muted-foreground text-xs tabular-nums">
            {position + 1}/{tips.length}
          </span>
          <IconButton icon={ChevronRight} label="Next tip" size="icon-sm" onClick={() => step(1)} />
        </>
      )}
      <IconButton icon={X} label="Dismiss" size="icon-sm" onClick={onDismiss} />
    </div>
  )
}
