import type { Tone } from '#core/ui/Badge.tsx'

export const roundStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  open: { label: 'Open', tone: 'primary' },
  closing: { label: 'Closing', tone: 'warning' },
  closed: { label: 'Closed', tone: 'success' },
}
