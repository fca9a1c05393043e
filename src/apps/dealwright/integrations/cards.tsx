/*
 * Draws the building blocks of the integrations hub: cards that open something, a badge for the
 * state of a connection, and the frame around a section. None of them holds state; what they show
 * comes from props, and presses go to the callbacks they are given. `IntegrationCard` builds on
 * `ConnectionStatusBadge`, passing its status and loading flag through, while `SectionFrame` alone
 * reaches for the app's frame, to find its default way back.
 */
import { ChevronLeft, ChevronRight, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'

/**
 * A new status also needs an entry in `states`, whose `Record` type makes a forgotten one a
 * compile error.
 */
export type ConnectionStatus = 'connected' | 'syncing' | 'error' | 'disconnected'

const states: Record<ConnectionStatus, { label: string; dot: string }> = {
  connected: { label: 'Connected', dot: 'bg-success' },
  syncing: { label: 'Syncing', dot: 'animate-pulse bg-warning' },
  error: { label: 'Error', dot: 'bg-destructive' },
  disconnected: { label: 'Not connected', dot: 'bg-muted-foreground' },
}

interface ConnectionStatusBadgeProps {
  status: ConnectionStatus
  /**
   * While true, a spinner replaces the whole badge, so a status that isn't certain yet isn't shown
   * as a fact.
   */
  loading?: boolean
}

export const ConnectionStatusBadge = ({ status, loading }: ConnectionStatusBadgeProps) =>
  loading ? (
    <Spinner />
  ) : (
    <Badge tone="outline">
      <span aria-hidden className={cn('mr-1.5 size-1.5 rounded-full', states[status].dot)} />
      {states[status].label}
    </Badge>
  )

interface IntegrationCardProps extends ConnectionStatusBadgeProps {
  title: string
  description: string
  icon: LucideIcon
  /**
   * Any CSS colour that `color-mix` accepts, since it goes into an inline style and not into a
   * class name.
   */
  color: string
  meta?: ReactNode
  onClick: () => void
}

/** Another system, and whether it is connected. */
export function IntegrationCard(props: IntegrationCardProps) {
  const { title, description, icon: Icon, color, status, loading, meta, onClick } = props
  // Everything but `disconnected` counts as active, so a connection that is syncing or in error
  // keeps its ring and colour, and the badge tells the difference. The icon's background is 14% of
  // the given colour mixed into the card's own; an inactive card gets no inline style and falls
  // back to the muted classes.
  const isActive = status !== 'disconnected'
  return (
    <button
      type="button"
      onClick={onClick}
      className={cn(
        'flex w-full items-center gap-4 rounded-lg border bg-card p-4 text-left transition-shadow hover:shadow-popover',
        isActive && 'ring-1 ring-primary/25',
      )}
    >
      <span
        className="flex size-10 shrink-0 items-center justify-center rounded-md bg-accent text-muted-foreground"
        style={
          isActive
            ? { color, background: `color-mix(in oklab, ${color} 14%, var(--card))` }
            : undefined
        }
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-2 font-medium">
          {title}
          <ConnectionStatusBadge status={status} loading={loading} />
        </span>
        <span className="block text-muted-foreground">{description}</span>
        {meta && <span className="mt-1 block text-xs">{meta}</span>}
      </span>
      <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
    </button>
  )
}

/**
 * Unlike a connection, a tool is just on or off, so a boolean stands in for the status and there
 * is no loading state.
 */
interface ToolCardProps {
  title: string
  description: string
  icon: LucideIcon
  isActive: boolean
  onClick: () => void
}

/**
 * The active look comes from fixed theme classes, so no colour is passed in. The small dot is
 * decoration beside the title and hidden from screen readers.
 */
export const ToolCard = ({ title, description, icon: Icon, isActive, onClick }: ToolCardProps) => (
  <button
    type="button"
    onClick={onClick}
    className="flex items-center gap-3 rounded-lg border bg-card p-3 text-left transition-shadow hover:shadow-popover"
  >
    <span
      className={cn(
        'flex size-8 shrink-0 items-center justify-center rounded-md',
        isActive ? 'bg-primary-tint text-primary' : 'bg-accent text-muted-foreground',
      )}
    >
      <Icon aria-hidden className="size-4" />
    </span>
    <span className="min-w-0 flex-1">
      <span className="flex items-center gap-1.5 font-medium">
        {title}
        {isActive && <span aria-hidden className="size-1.5 rounded-full bg-success" />}
      </span>
      <span className="block text-muted-foreground text-xs">{description}</span>
    </span>
    <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
  </button>
)

interface HubStatCardProps {
  label: string
  value: ReactNode
  icon: LucideIcon
  color: string
}

/**
 * Passes its props on unchanged; the interface above narrows what the hub may hand to `StatCard`.
 */
export const HubStatCard = (props: HubStatCardProps) => <StatCard {...props} />

interface SectionFrameProps {
  title: string
  description?: string
  /** Where the way back leads; the hub's front screen by itself. */
  onBack?: () => void
  /**
   * Stands at the right of the title and wraps below it when space is short. Callers may pass a
   * falsy value, as with `connected && …`, and nothing is drawn.
   */
  actions?: ReactNode
  children: ReactNode
}

/** A section of the hub, in place of its front screen. */
export function SectionFrame({ title, description, onBack, actions, children }: SectionFrameProps) {
  // Used just when no `onBack` is given: the button then opens `integrations`. A screen that lies
  // deeper passes its own `onBack` to return one level instead.
  const { open } = useFrame()
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-4">
      <div>
        <Button
          variant="ghost"
          size="sm"
          className="-ml-2"
          onClick={onBack ?? (() => open('integrations'))}
        >
          <ChevronLeft aria-hidden />
          Back
        </Button>
        <div className="flex flex-wrap items-end gap-3">
          <div className="min-w-0 flex-1">
            <h2 className="font-semibold text-xl">{title}</h2>
            {description && <p className="text-muted-foreground">{description}</p>}
          </div>
          {actions}
        </div>
      </div>
      {children}
    </div>
  )
}
