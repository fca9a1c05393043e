import type { LucideIcon } from 'lucide-react'
import { createContext, type ReactNode, use } from 'react'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { type Command, runCommand } from './commands.ts'

/**
 * True where the screen's main step stands elsewhere: above the place that it fills, as it does above a table, or in
 * another of several lists. What is offered here then looks like any other button.
 */
export const SecondOfferContext = createContext(false)

interface EmptyStateProps {
  icon: LucideIcon
  title: ReactNode
  /** One line on what will be here. */
  description?: ReactNode
  /** The one step that fills it, left out where it isn't available. */
  command?: Command | false
  /** Such a step that no menu or shortcut knows. */
  actionLabel?: string
  onAction?: () => unknown
  secondaryAction?: { label: string; onClick: () => unknown }
  /** The same step stands above it as the main one. */
  isSecondOffer?: boolean
  tips?: string[]
  className?: string
}

export function EmptyState({
  icon: Icon,
  title,
  description,
  command,
  actionLabel = command && command.available !== false ? command.label : undefined,
  onAction = () => command && runCommand(command),
  secondaryAction,
  isSecondOffer = false,
  tips = [],
  className,
}: EmptyStateProps) {
  const isInTable = use(SecondOfferContext)
  return (
    <div
      data-empty
      className={cn('flex animate-rise flex-col items-center px-6 py-10 text-center', className)}
    >
      <span className="flex size-10 animate-pop items-center justify-center rounded-lg border bg-card text-muted-foreground [animation-delay:80ms]">
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="mt-4 animate-appear [animation-delay:140ms]">
        <p className="font-medium text-base">{title}</p>
        {description && (
          <p className="mx-auto mt-1 max-w-sm text-balance text-muted-foreground">{description}</p>
        )}
      </div>
      {(actionLabel || secondaryAction) && (
        <div className="mt-4 flex animate-appear gap-2 [animation-delay:200ms]">
          {actionLabel && (
            <Button
              size="sm"
              variant={isSecondOffer || isInTable ? 'outline' : 'default'}
              onClick={onAction}
            >
              {actionLabel}
            </Button>
          )}
          {secondaryAction && (
            <Button size="sm" variant="outline" onClick={secondaryAction.onClick}>
              {secondaryAction.label}
            </Button>
          )}
        </div>
      )}
      {tips.length > 0 && (
        <ul className="mt-6 flex animate-appear flex-wrap justify-center gap-2 [animation-delay:350ms]">
          {tips.map((tip) => (
            <li
              key={tip}
              className="rounded-full border px-2.5 py-0.5 text-muted-foreground text-xs before:mr-1.5 before:align-[0.1em] before:text-[0.5rem] before:text-primary before:content-['●']"
            >
              {tip}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

interface EmptyHintProps {
  icon: LucideIcon
  title: ReactNode
  hint: ReactNode
}

/** The small form, for a panel among others. */
export function EmptyHint({ icon: Icon, title, hint }: EmptyHintProps) {
  return (
    <div className="flex flex-col items-center rounded-lg border border-dashed px-6 py-8 text-center">
      <span className="flex size-9 items-center justify-center rounded-full bg-primary-tint text-primary">
        <Icon aria-hidden className="size-4" />
      </span>
      <p className="mt-3 font-medium">{title}</p>
      <p className="mt-0.5 max-w-70 text-muted-foreground text-xs">{hint}</p>
    </div>
  )
}
