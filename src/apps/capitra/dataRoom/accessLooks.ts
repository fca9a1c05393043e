/*
 * Gives each level of document access its label, badge tone and hint; the Record type makes a new
 * level without an entry fail to compile.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import type { DocumentAccess } from '#lib/fundraising/room.ts'

export const accessLooks: Record<DocumentAccess, { label: string; tone: Tone; hint: string }> = {
  full: { label: 'Full access', tone: 'success', hint: 'As it is' },
  watermarked: { label: 'Watermarked', tone: 'primary', hint: 'With their name across each page' },
  request: { label: 'On request', tone: 'warning', hint: 'After you said yes' },
}
