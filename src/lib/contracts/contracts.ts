/** The words and order of a contract's statuses, types and levels, for pages and server alike. */

export interface Kind {
  label: string
}

/** How a thing stands, by colour: the tones of the page's badges. */
export type ContractTone = 'neutral' | 'primary' | 'success' | 'warning' | 'destructive' | 'outline'

export const contractStatuses = {
  draft: { label: 'Draft', tone: 'neutral' },
  negotiation: { label: 'In negotiation', tone: 'primary' },
  pending_approval: { label: 'Waits for approval', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  pending_signature: { label: 'Out to be signed', tone: 'warning' },
  signed: { label: 'Signed', tone: 'success' },
  active: { label: 'Active', tone: 'success' },
  renewed: { label: 'Renewed', tone: 'success' },
  expired: { label: 'Expired', tone: 'destructive' },
  terminated: { label: 'Terminated', tone: 'neutral' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
} satisfies Record<string, Kind & { tone: ContractTone }>

export interface ContractType extends Kind {
  description: string
}

export const contractTypes = {
  nda: { label: 'NDA', description: 'What is told stays between the two' },
  msa: { label: 'Master services', description: 'The frame for orders to come' },
  sow: {
    label: 'Statement of work',
    description: 'One piece of work, its price and dates',
  },
  sla: { label: 'Service level', description: 'How well and how fast a service runs' },
  vendor: { label: 'Vendor', description: 'What the company buys' },
  sales: { label: 'Sales', description: 'What the company sells' },
  licensing: { label: 'Licence', description: 'The use of software, marks or content' },
  consulting: { label: 'Consulting', description: 'Advice and work by the day' },
  employment: { label: 'Employment', description: 'Closed to all who don’t see pay' },
  lease: { label: 'Lease', description: 'Rooms, vehicles or equipment' },
  partnership: { label: 'Partnership', description: 'Two companies with one aim' },
  procurement: { label: 'Procurement', description: 'Goods ordered again and again' },
  loi: { label: 'Letter of intent', description: 'What two sides mean to agree on' },
  custom: { label: 'Other', description: 'Whatever fits none of the others' },
} satisfies Record<string, ContractType>

export const contractPriorities = {
  critical: { label: 'Critical', tone: 'destructive' },
  high: { label: 'High', tone: 'warning' },
  medium: { label: 'Medium', tone: 'neutral' },
  low: { label: 'Low', tone: 'outline' },
} satisfies Record<string, Kind & { tone: ContractTone }>

export const riskLevels = {
  critical: { label: 'Critical', tone: 'destructive', color: '#ef4444' },
  high: { label: 'High', tone: 'destructive', color: '#f97316' },
  medium: { label: 'Medium', tone: 'warning', color: '#f59e0b' },
  low: { label: 'Low', tone: 'success', color: '#10b981' },
  none: { label: 'None', tone: 'outline', color: '#6b7280' },
} satisfies Record<string, Kind & { tone: ContractTone; color: string }>

export type RiskLevel = keyof typeof riskLevels

export const riskLevelForScore = (score: number): RiskLevel => {
  if (score > 80) return 'critical'
  if (score > 60) return 'high'
  if (score > 30) return 'medium'
  return score > 0 ? 'low' : 'none'
}

export const clauseTypeLabels: Record<string, string> = {
  confidentiality: 'Confidentiality',
  definitions: 'Definitions',
  payment: 'Payment',
  term: 'Term and renewal',
  termination: 'Termination',
  limitation_of_liability: 'Limitation of liability',
  indemnification: 'Indemnification',
  warranty: 'Warranty',
  ip_rights: 'Intellectual property',
  data_protection: 'Data protection',
  service_levels: 'Service levels',
  non_solicitation: 'Non-solicitation',
  force_majeure: 'Force majeure',
  assignment: 'Assignment',
  dispute_resolution: 'Disputes',
  governing_law: 'Governing law',
  general: 'General',
  custom: 'Other',
}

export const partyRoles = {
  counterparty: { label: 'Counterparty', color: '#3b82f6' },
  our_company: { label: 'Our company', color: '#10b981' },
  customer: { label: 'Customer', color: '#06b6d4' },
  supplier: { label: 'Supplier', color: '#f59e0b' },
  employee: { label: 'Employee', color: '#ec4899' },
  guarantor: { label: 'Guarantor', color: '#8b5cf6' },
  witness: { label: 'Witness', color: '#64748b' },
} satisfies Record<string, Kind & { color: string }>

/** The entry of a table for a stored key, which may be one that the table no longer has. */
export const kindOf = <T extends Kind>(
  kinds: Readonly<Record<string, T>>,
  key: string,
): T | undefined => (Object.hasOwn(kinds, key) ? kinds[key] : undefined)
