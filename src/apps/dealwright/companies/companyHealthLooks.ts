/*
 * Gives each company health its label and badge tone; a new health value fails to compile until
 * added.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import type { CompanyHealth } from '#lib/deals/companies.ts'

export const companyHealthLooks: Record<CompanyHealth, { label: string; tone: Tone }> = {
  healthy: { label: 'Healthy', tone: 'success' },
  steady: { label: 'Steady', tone: 'neutral' },
  critical: { label: 'At risk', tone: 'destructive' },
}
