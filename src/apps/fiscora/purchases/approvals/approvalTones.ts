import type { Tone } from '#core/ui/Badge.tsx'

export const approvalTones: Record<string, Tone> = {
  pending: 'warning',
  approved: 'success',
  rejected: 'destructive',
  cancelled: 'warning',
}
