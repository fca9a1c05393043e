import { Check, CheckCheck, CircleDashed, Lock, PencilLine } from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { SegmentStatus } from '../records/segments.ts'

interface StatusOption {
  value: SegmentStatus
  label: string
  icon: Icon
  /** For dots and bars. */
  color: string
  text: string
}

export const statusOptions: readonly StatusOption[] = [
  {
    value: 'untranslated',
    label: 'Untranslated',
    icon: CircleDashed,
    color: 'bg-muted-foreground/40',
    text: 'text-muted-foreground',
  },
  { value: 'draft', label: 'Draft', icon: PencilLine, color: 'bg-warning', text: 'text-warning' },
  {
    value: 'translated',
    label: 'Translated',
    icon: Check,
    color: 'bg-primary',
    text: 'text-primary',
  },
  {
    value: 'confirmed',
    label: 'Confirmed',
    icon: CheckCheck,
    color: 'bg-success',
    text: 'text-success',
  },
  {
    value: 'locked',
    label: 'Locked',
    icon: Lock,
    color: 'bg-foreground/70',
    text: 'text-foreground',
  },
]

export const statusLook = (status: string): StatusOption =>
  statusOptions.find(({ value }) => value === status) ?? statusOptions[0]!
