/*
 * Gives each campaign status its label and tone, with a draft's look for the rest.
 */
import type { Tone } from '#core/ui/Badge.tsx'

/** Where a campaign stands. What nobody knows looks like a draft. */
export const campaignStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  scheduled: { label: 'Scheduled', tone: 'primary' },
  sending: { label: 'Sending', tone: 'primary' },
  paused: { label: 'Paused', tone: 'warning' },
  sent: { label: 'Sent', tone: 'success' },
  cancelled: { label: 'Cancelled', tone: 'warning' },
  archived: { label: 'Archived', tone: 'neutral' },
}

/**
 * The fallback relies on the draft entry: without it, an unknown status would yield undefined
 * despite the "!".
 */
export const lookOf = (status: string) => campaignStatuses[status] ?? campaignStatuses.draft!
