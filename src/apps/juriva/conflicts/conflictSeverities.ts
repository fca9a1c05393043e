/*
 * Maps a severity to the label, icon and colours that show it. Callers go through `severityOf`, as
 * the table itself stays private.
 */
import { CircleCheck, type LucideIcon, ShieldAlert, TriangleAlert } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

interface Severity {
  label: string
  icon: LucideIcon
  tone: Tone
  /** Of the tile behind the icon. */
  tile: string
  border: string
}

const severities: Readonly<Record<string, Severity>> = {
  conflict: {
    label: 'Conflict',
    icon: ShieldAlert,
    tone: 'destructive',
    tile: 'bg-destructive-tint text-destructive',
    border: 'border-destructive/50 hover:border-destructive',
  },
  potential: {
    label: 'Potential',
    icon: TriangleAlert,
    tone: 'warning',
    tile: 'bg-warning-tint text-warning',
    border: 'border-warning/50 hover:border-warning',
  },
  clear: {
    label: 'Clear',
    icon: CircleCheck,
    tone: 'success',
    tile: 'bg-success-tint text-success',
    border: '',
  },
}

/**
 * A severity without an entry is shown as potential, so an unknown value such as 'other' appears
 * as a warning and not as clear.
 */
export const severityOf = (severity: string): Severity =>
  severities[severity] ?? severities.potential!
