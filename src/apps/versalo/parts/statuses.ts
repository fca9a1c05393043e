/*
 * Holds the label, icon and colours of each segment status in one list, for the parts that show
 * statuses. The order runs from untranslated to locked, and the progress bar and legend follow it.
 */
import { Check, CheckCheck, CircleDashed, Lock, PencilLine } from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { SegmentStatus } from '../records/segments.ts'

interface StatusOption {
  value: SegmentStatus
  label: string
  icon: Icon
  /** For dots and bars. */
  color: string
  /** The same in a chart. */
  fill: string
  text: string
}

/**
 * The first entry is also the fallback of statusLook, so moving it changes how unknown statuses
 * look. Class names are written out whole because Tailwind finds them by scanning the source.
 */
export const statusOptions: readonly StatusOption[] = [
  {
    value: 'untranslated',
    label: 'Untranslated',
    icon: CircleDashed,
    color: 'bg-muted-foreground/40',
    fill: 'color-mix(in oklab, var(--muted-foreground) 40%, transparent)',
    text: 'text-muted-foreground',
  },
  {
    value: 'draft',
    label: 'Draft',
    icon: PencilLine,
    color: 'bg-warning',
    fill: 'var(--warning)',
    text: 'text-warning',
  },
  {
    value: 'translated',
    label: 'Translated',
    icon: Check,
    color: 'bg-primary',
    fill: 'var(--primary)',
    text: 'text-primary',
  },
  {
    value: 'confirmed',
    label: 'Confirmed',
    icon: CheckCheck,
    color: 'bg-success',
    fill: 'var(--success)',
    text: 'text-success',
  },
  {
    value: 'locked',
    label: 'Locked',
    icon: Lock,
    color: 'bg-foreground/70',
    fill: 'color-mix(in oklab, var(--foreground) 70%, transparent)',
    text: 'text-foreground',
  },
]

/**
 * Takes a plain string, as a status may come from loosely typed data; one that isn't listed looks
 * untranslated.
 */
export const statusLook = (status: string): StatusOption =>
  statusOptions.find(({ value }) => value === status) ?? statusOptions[0]!
