/*
 * Maps a signing status to its label, tone, icon and colour, and draws it as an icon or a badge.
 * Both components go through `lookOf`, so they agree on each status.
 */
import { CircleCheck, CircleX, Clock, Eye, Minus, Send } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import type { ContractTone } from '#lib/contracts/contracts.ts'

/** How far somebody is with signing. */
export const signingStatuses = {
  pending: { label: 'Pending', tone: 'neutral', icon: Clock, ink: 'text-muted-foreground' },
  notified: { label: 'Notified', tone: 'primary', icon: Send, ink: 'text-primary' },
  viewed: { label: 'Viewed', tone: 'warning', icon: Eye, ink: 'text-warning' },
  signed: { label: 'Signed', tone: 'success', icon: CircleCheck, ink: 'text-success' },
  elsewhere: {
    label: 'Not signed here',
    tone: 'outline',
    icon: Minus,
    ink: 'text-muted-foreground',
  },
  declined: { label: 'Declined', tone: 'destructive', icon: CircleX, ink: 'text-destructive' },
} satisfies Record<string, { label: string; tone: ContractTone; icon: typeof Clock; ink: string }>

/**
 * The status comes as a plain string, and the cast proves nothing about it. One that isn't in the
 * table, say "paused", gets the look of `pending` instead of breaking the row.
 */
const lookOf = (status: string) =>
  signingStatuses[status as keyof typeof signingStatuses] ?? signingStatuses.pending

/**
 * Hidden from screen readers, since it carries no text; `SignerStatusBadge` gives the same status
 * in words.
 */
export function SignerStatusIcon({ status }: { status: string }) {
  const { icon: Icon, ink } = lookOf(status)
  return <Icon aria-hidden className={cn('size-4 shrink-0', ink)} />
}

export function SignerStatusBadge({ status }: { status: string }) {
  const { label, tone } = lookOf(status)
  return <Badge tone={tone}>{label}</Badge>
}
