/** What the company's alerts and its checklist have in common. */

export interface ValuationRecord {
  status: string
  expiry_date?: string | null
}

export interface ComplianceRound {
  id: string
  name: string
  status: string
  archived_at?: string | null
}

export interface ComplianceCompany {
  authorized_shares: number
  jurisdiction?: string | null
}

export const count = (number: number) => number.toLocaleString()
export const isCurrent = (record: { archived_at?: string | null }) => !record.archived_at
export const isActive = (valuation: ValuationRecord) => valuation.status === 'active'
