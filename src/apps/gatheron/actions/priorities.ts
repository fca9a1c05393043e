import type { Tone } from '#core/ui/Badge.tsx'

export const priorities: Record<string, { label: string; tone: Tone }> = {
  low: { label: 'Low', tone: 'neutral' },
  medium: { label: 'Medium', tone: 'primary' },
  high: { label: 'High', tone: 'warning' },
  urgent: { label: 'Urgent', tone: 'destructive' },
}

export const priorityOf = (key: string) => priorities[key] ?? priorities.medium!

/** A press on the priority goes one up, and from the highest back to the lowest. */
export function nextPriority(key: string): string {
  const keys = Object.keys(priorities)
  return keys[(keys.indexOf(key in priorities ? key : 'medium') + 1) % keys.length]!
}

/** A press on the circle. */
export const nextStatus = (status: string): string =>
  status === 'done' ? 'pending' : status === 'in_progress' ? 'done' : 'in_progress'
