/*
 * Gives the settings tabs a common frame: a card with heading, description and optional action,
 * and a centred hint for lists that hold nothing yet. A card sets its own top margin unless it is
 * the first child, so sections that follow one another as siblings need no wrapper for their
 * spacing.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'

interface SettingsSectionProps {
  title: string
  description: string
  /** At its top right. */
  action?: ReactNode
  /**
   * Added after the card's own classes.
   */
  className?: string
  children?: ReactNode
}

/** One thing that can be set, with what it is for. */
export const SettingsSection = ({
  title,
  description,
  action,
  className,
  children,
}: SettingsSectionProps) => (
  <Card className={cn('flex animate-rise flex-col gap-4 not-first:mt-4', className)}>
    <header className="flex items-start gap-3">
      <div className="min-w-0 flex-1">
        <h3 className="font-medium">{title}</h3>
        <p className="text-muted-foreground text-xs">{description}</p>
      </div>
      {action}
    </header>
    {children}
  </Card>
)

interface SettingsEmptyStateProps {
  icon: LucideIcon
  title: string
  description: string
}

/**
 * Its icon is hidden from screen readers, so the title and description have to say everything.
 */
export const SettingsEmptyState = ({ icon: Icon, title, description }: SettingsEmptyStateProps) => (
  <div className="flex animate-pop flex-col items-center py-4 text-center">
    <span className="flex size-9 items-center justify-center rounded-md bg-primary-tint text-primary">
      <Icon aria-hidden className="size-4" />
    </span>
    <p className="mt-3 font-medium">{title}</p>
    <p className="max-w-60 text-muted-foreground text-xs">{description}</p>
  </div>
)
