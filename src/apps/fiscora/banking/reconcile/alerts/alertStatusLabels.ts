import type { Tone } from '#core/ui/Badge.tsx'

export const alertStatusLabels: Record<string, { label: string; tone: Tone }> = {
  open: { label: 'Open', tone: 'destructive' },
  acknowledged: { label: 'Acknowledged', tone: 'warning' },
  auto_healed: { label: 'Repaired by itself', tone: 'success' },
  resolved: { label: 'Resolved', tone: 'neutral' },
}
