/*
 * Draws one integration as a card: icon, name and description, then category and status, a few
 * features and, where there is a place to go, a link. The caller supplies the data, and the status
 * key selects both the badge's text and its tone.
 */
import { ArrowUpRight, type LucideIcon } from 'lucide-react'
import { Link } from 'react-router'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { buttonClass } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import type { ContractTone } from '#lib/contracts/contracts.ts'

/**
 * `satisfies` checks the tones but keeps the exact keys, so `ContractIntegration.status` accepts
 * just these two. A new status is added here.
 */
const statuses = {
  connected: { label: 'Connected', tone: 'success' },
  missing: { label: 'Not set up', tone: 'neutral' },
} satisfies Record<string, { label: string; tone: ContractTone }>

export interface ContractIntegration {
  name: string
  description: string
  icon: LucideIcon
  category: string
  status: keyof typeof statuses
  /**
   * The card shows the first four and drops the rest; the texts serve as React keys, so they must
   * differ.
   */
  features: readonly string[]
  /** Where it is set up and used. */
  place?: string
}

export function IntegrationCard({ service }: { service: ContractIntegration }) {
  const { name, description, icon: Icon, category, status, features, place } = service
  const { label, tone } = statuses[status]
  // The link depends on `place` alone, not on the status: a service without one gets no button
  // even when connected.
  return (
    <Card
      className={cn('flex h-full flex-col gap-3', status === 'connected' && 'border-success/40')}
    >
      <div className="flex items-start gap-3">
        <span className="grid size-9 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4.5" />
        </span>
        <div className="min-w-0">
          <h2 className="truncate font-semibold">{name}</h2>
          <p className="text-muted-foreground">{description}</p>
        </div>
      </div>
      <div className="flex items-center gap-2">
        <Badge>{category}</Badge>
        <StatusBadge tone={tone}>{label}</StatusBadge>
      </div>
      <ul className="flex flex-wrap gap-1.5">
        {features.slice(0, 4).map((feature) => (
          <li key={feature} className="rounded-sm bg-muted px-1.5 text-muted-foreground text-xs">
            {feature}
          </li>
        ))}
      </ul>
      {place && (
        <Link to={place} className={cn(buttonClass('outline', 'sm'), 'mt-auto self-start')}>
          Open <ArrowUpRight aria-hidden />
        </Link>
      )}
    </Card>
  )
}
