/*
 * Gives each automation status its label and badge tone, and treats a status it doesn't know as a
 * draft.
 */
import type { Tone } from '#core/ui/Badge.tsx'

export const automationStatuses: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Active', tone: 'success' },
  paused: { label: 'Paused', tone: 'warning' },
  draft: { label: 'Draft', tone: 'neutral' },
}

export const automationStatus = (status: string) =>
  automationStatuses[status] ?? automationStatuses.draft!
