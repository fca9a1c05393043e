/** The words and order of a practice's kinds, for pages and server alike. */

import type { ContractTone } from '../contracts/contracts.ts'

export const practiceAreas = {
  contract: 'Contract Law',
  tort: 'Tort Law',
  corporate: 'Corporate Law',
  ip: 'Intellectual Property',
  employment: 'Employment Law',
  constitutional: 'Constitutional Law',
  criminal: 'Criminal Law',
  regulatory: 'Regulatory',
} as const
export type PracticeArea = keyof typeof practiceAreas

export const practiceLabel = (area: string): string =>
  practiceAreas[area as PracticeArea] ?? area.replaceAll('_', ' ')

/** Where a matter stands, from the first call to its end. */
export const matterStatuses = {
  intake: { label: 'Intake', tone: 'outline', color: '#8b5cf6' },
  active: { label: 'Active', tone: 'success', color: '#10b981' },
  negotiation: { label: 'Negotiation', tone: 'primary', color: '#3b82f6' },
  court: { label: 'In court', tone: 'warning', color: '#f59e0b' },
  on_hold: { label: 'On hold', tone: 'neutral', color: '#94a3b8' },
  closed: { label: 'Closed', tone: 'neutral', color: '#64748b' },
} satisfies Record<string, { label: string; tone: ContractTone; color: string }>
export type MatterStatus = keyof typeof matterStatuses

export const partyRoles = {
  client: { label: 'Client', tone: 'success' },
  opposing: { label: 'Other side', tone: 'destructive' },
  counsel: { label: 'Counsel of the other side', tone: 'warning' },
  witness: { label: 'Witness', tone: 'primary' },
  related: { label: 'Related', tone: 'neutral' },
  court: { label: 'Court', tone: 'outline' },
} satisfies Record<string, { label: string; tone: ContractTone }>
export type PartyRole = keyof typeof partyRoles
