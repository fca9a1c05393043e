/*
 * Maps an envelope's status to the label, icon and colours it is shown with, and gives any status
 * without an entry a neutral look.
 */
import {
  Ban,
  CircleCheck,
  CircleDashed,
  CircleX,
  FilePen,
  Hourglass,
  type LucideIcon,
  Send,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

interface EnvelopeLook {
  label: string
  icon: LucideIcon
  tone: Tone
  /**
   * Classes for the background and text colour of the square behind the icon.
   */
  tile: string
}

/**
 * Keyed by plain strings, so the compiler does not notice a status that has no entry; read it
 * through `envelopeStatusOf`, which covers that case.
 */
export const envelopeStatuses: Readonly<Record<string, EnvelopeLook>> = {
  draft: {
    label: 'Draft',
    icon: FilePen,
    tone: 'neutral',
    tile: 'bg-accent text-muted-foreground',
  },
  pending: { label: 'Awaiting', icon: Send, tone: 'primary', tile: 'bg-primary-tint text-primary' },
  partial: {
    label: 'Partial',
    icon: CircleDashed,
    tone: 'warning',
    tile: 'bg-warning-tint text-warning',
  },
  completed: {
    label: 'Completed',
    icon: CircleCheck,
    tone: 'success',
    tile: 'bg-success-tint text-success',
  },
  expired: {
    label: 'Expired',
    icon: Hourglass,
    tone: 'destructive',
    tile: 'bg-destructive-tint text-destructive',
  },
  declined: {
    label: 'Declined',
    icon: CircleX,
    tone: 'destructive',
    tile: 'bg-destructive-tint text-destructive',
  },
  voided: { label: 'Voided', icon: Ban, tone: 'neutral', tile: 'bg-accent text-muted-foreground' },
}

/**
 * An unlisted status such as "queued" shows that very word as its label, so the card still
 * renders.
 */
export const envelopeStatusOf = (status: string): EnvelopeLook =>
  envelopeStatuses[status] ?? {
    label: status,
    icon: CircleDashed,
    tone: 'neutral',
    tile: 'bg-accent text-muted-foreground',
  }
