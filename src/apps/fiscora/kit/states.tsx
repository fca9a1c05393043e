import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { Button, type ButtonVariant } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { DisabledWithTooltip } from '../access/DisabledWithTooltip.tsx'

type Space = 'default' | 'compact' | 'inline'
const spaces: Record<Space, string> = { default: 'py-16', compact: 'py-8', inline: 'py-3' }

interface FinanceLoadingStateProps {
  label?: string
  variant?: Space
  tone?: 'neutral' | 'brand'
}

/** For a place whose shape isn't known yet; a list waits with `FinanceTableSkeleton`. */
export function FinanceLoadingState({
  label = 'Loading',
  variant = 'default',
  tone = 'neutral',
}: FinanceLoadingStateProps) {
  return (
    <div
      role="status"
      aria-label={label}
      className={cn(
        'flex animate-appear-late justify-center',
        spaces[variant],
        tone === 'brand' ? 'text-primary' : 'text-muted-foreground',
      )}
    >
      <Spinner />
      <span className="sr-only">{label}…</span>
    </div>
  )
}

interface FinanceTableSkeletonProps {
  rows?: number
  gridTemplate?: string
  cellWidths?: readonly string[]
}

/** The rows that are still coming, in the columns that they will have. */
export function FinanceTableSkeleton({
  rows = 6,
  cellWidths = ['40%', '70%', '55%', '80%', '45%', '60%', '35%'],
  gridTemplate = `repeat(${cellWidths.length}, minmax(0, 1fr))`,
}: FinanceTableSkeletonProps) {
  return (
    <div aria-hidden className="divide-y rounded-lg border bg-card">
      {Array.from({ length: rows }, (_, row) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
          key={row}
          className="grid h-9 items-center gap-4 px-4"
          style={{ gridTemplateColumns: gridTemplate }}
        >
          {cellWidths.map((width, cell) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the cells never change.
            <Skeleton key={cell} style={{ width }} />
          ))}
        </div>
      ))}
    </div>
  )
}

interface FinanceLoadErrorProps {
  entityName: string
  onRetry: () => unknown
  message?: string
}

export const FinanceLoadError = ({
  entityName,
  onRetry,
  message = 'Check your connection and try again.',
}: FinanceLoadErrorProps) => (
  <LoadFailure
    title={`Couldn't load ${entityName.toLowerCase()}`}
    error={new Error(message)}
    onRetry={onRetry}
  />
)

interface FinanceAction {
  label: string
  icon?: LucideIcon
  onClick?: () => unknown
  variant?: ButtonVariant
  disabled?: boolean
  /** Without one, an action that can't be used isn't there. */
  disabledReason?: string
}

export function FinanceStateAction({
  label,
  icon: Icon,
  disabled,
  disabledReason,
  ...button
}: FinanceAction) {
  if (disabled && !disabledReason) return null
  const control = (
    <Button size="sm" {...button}>
      {Icon && <Icon aria-hidden />}
      {label}
    </Button>
  )
  if (!disabled || !disabledReason) return control
  return <DisabledWithTooltip tooltip={disabledReason}>{control}</DisabledWithTooltip>
}

interface FinanceStatePanelProps {
  icon?: LucideIcon
  iconNode?: ReactNode
  title: ReactNode
  description?: ReactNode
  action?: FinanceAction
  secondaryAction?: FinanceAction
  variant?: Space
  children?: ReactNode
}

/** Says how a place stands when it has no content to show, and what can be done about it. */
export function FinanceStatePanel({
  icon: Icon,
  iconNode = Icon && <Icon aria-hidden className="size-5" />,
  title,
  description,
  action,
  secondaryAction,
  variant = 'default',
  children,
}: FinanceStatePanelProps) {
  const isInline = variant === 'inline'
  return (
    <div
      role="status"
      className={cn('flex flex-col px-6', spaces[variant], !isInline && 'items-center text-center')}
    >
      {iconNode && (
        <span className="mb-3 grid size-10 place-items-center rounded-lg bg-primary-tint text-primary">
          {iconNode}
        </span>
      )}
      <p className="font-medium text-base">{title}</p>
      {description && (
        <p className="mt-1 max-w-md text-balance text-muted-foreground">{description}</p>
      )}
      {(action || secondaryAction) && (
        <div className="mt-4 flex gap-2">
          {action && <FinanceStateAction {...action} />}
          {secondaryAction && <FinanceStateAction variant="outline" {...secondaryAction} />}
        </div>
      )}
      {children}
    </div>
  )
}

interface FinanceHeadingProps {
  title: ReactNode
  description?: ReactNode
  /** At the right end, the most important one last. */
  actions?: ReactNode
}

/** The name of a screen, in the title bar, and above its content what it is for and what can be done. */
export const FinanceHeading = ({ title, description, actions }: FinanceHeadingProps) => (
  <>
    <OwnTitle>{title}</OwnTitle>
    {(description || actions) && (
      <Toolbar className="min-h-8">
        {description && <p className="min-w-0 text-muted-foreground">{description}</p>}
        {actions && <div className="ml-auto flex flex-wrap items-center gap-2">{actions}</div>}
      </Toolbar>
    )}
  </>
)

/** A section's page: its heading, and below it what scrolls. List the section with `ownsTitle`. */
export const FinancePage = ({
  children,
  ...heading
}: FinanceHeadingProps & { children?: ReactNode }) => (
  <div className="flex min-h-0 flex-1 flex-col gap-5">
    <FinanceHeading {...heading} />
    {children}
  </div>
)

interface FinanceEmptyStateProps {
  title: ReactNode
  description?: ReactNode
  icon?: LucideIcon
  action?: ReactNode
}

/** A list without entries: what will be here, and the step that fills it. */
export const FinanceEmptyState = ({ action, ...state }: FinanceEmptyStateProps) => (
  <div className="rounded-lg border border-dashed">
    <FinanceStatePanel {...state}>
      {action && <div className="mt-4">{action}</div>}
    </FinanceStatePanel>
  </div>
)
